/*
 * Starts the page of work samples: it registers the redraw, chooses the tab, and follows what the
 * address asks for. The stored posts are drawn at once; moving pictures, fetching and sending run
 * afterwards without holding up the page. The address may carry "tab", "new" and "post".
 */
import { publish } from "../common/publish.ts";
import { onlineService } from "../core/community/engage.ts";
import { startSending } from "../sheets/posts/sending.ts";
import { BackNav } from "../shell/back-nav.ts";
import { startScreen } from "../shell/screen.ts";
import { byId } from "../ui/dom.ts";
import { keepPlace } from "../ui/kept-place.ts";
import { openUpload } from "./composer.ts";
import { isTab, openTab, render, scrollToPost, setTab, showPublished } from "./feed.ts";
import { moveInlinePictures } from "./inline-pictures.ts";

startScreen(() => {
  publish("render", render);
  byId("newPost").onclick = () => openUpload(showPublished);
  byId("backButton").onclick = () => BackNav.goBack();
  const address = new URLSearchParams(location.search);
  // A kept tab goes before the one in the address, and an unknown name falls back to "mine".
  const tab = keepPlace("tab", openTab) ?? address.get("tab");
  setTab(isTab(tab) ? tab : "mine");
  if (address.has("new")) openUpload(showPublished);
  window.addEventListener("pelmaro-feed-changed", render);
  // Comes after setTab(), since only posts that have been drawn can be scrolled to.
  followLink(address.get("post"));
  void start();
});

/** The linked post may only come with the feed. */
function followLink(post: string | null): void {
  if (!post || scrollToPost(post)) return;
  // Tried once more, at the next change of the feed, and then given up, so a later change does not
  // pull the user away from where he is reading.
  window.addEventListener("pelmaro-feed-changed", () => void scrollToPost(post), { once: true });
}

async function start(): Promise<void> {
  await moveInlinePictures().then((moved) => moved && render());
  // what the server has already is then known, and not sent twice
  await onlineService()
    .then(({ pullFeed }) => pullFeed())
    .catch(() => {});
  startSending(render);
}
