/** The videos of the feed: one plays at a time, and only in the middle of the screen. */

const all = () => document.querySelectorAll<HTMLVideoElement>(".carousel video");

export function stopPortfolioVideo(video: HTMLVideoElement, rewind = true): void {
  video.pause();
  if (rewind) video.currentTime = 0;
}

export function stopAllPortfolioVideos(except?: HTMLVideoElement): void {
  for (const video of all()) if (video !== except && !video.paused) stopPortfolioVideo(video);
}

/** Plays it, silent at first, or stops it. A web view that refuses leaves it to the video's own controls. */
export function togglePlaying(video: HTMLVideoElement): void {
  if (!video.paused) stopPortfolioVideo(video);
  else {
    stopAllPortfolioVideos(video);
    video.muted = true;
    video.play().catch(() => {});
  }
}

/** A card has to reach over the middle tenth of the window. */
export function stopVideosOutsideActivePost(): void {
  for (const video of all()) {
    if (video.paused) continue;
    const card = video.closest(".post")?.getBoundingClientRect();
    if (!card || card.top > innerHeight * 0.45 || card.bottom < innerHeight * 0.55) stopPortfolioVideo(video);
  }
}

let isBound = false;

export function bindPortfolioVerticalVideoStop(): void {
  if (isBound) return;
  isBound = true;
  document.addEventListener("scroll", stopVideosOutsideActivePost, { capture: true, passive: true });
  document.addEventListener("visibilitychange", () => document.hidden && stopAllPortfolioVideos());
  // one that is started by its own controls stops the others too
  document.addEventListener("play", ({ target }) => stopAllPortfolioVideos(target as HTMLVideoElement), true);
}
