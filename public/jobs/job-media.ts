/*
 * Shows the attachments of a stored job, as a strip to look at and as a section to edit, and adds
 * or removes them. Every change goes by job id through changeShownJob, and the profile is drawn
 * again afterwards. A shared count of files still being read tells the profile whether it has to
 * wait.
 */
import { html, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import type { Job, MediaItem } from "../common/records.ts";
import { drawAttachmentStrip, drawAttachments, withoutItem } from "../media/attachments.ts";
import { chooseFile, type FileChoice } from "../media/choose-file.ts";
import { readMediaFile, readPicture } from "../media/img-utils.ts";
import { orBack } from "../ui/sheets.ts";
import { changeShownJob, redraw } from "./screen-state.ts";

/** The attachments of a stored job, in its profile. */

const PICTURES = "image/*";

const mediaOf = (job: Job): MediaItem[] => job.media ?? [];

/** The strip under the facts. */
export function mediaStrip(job: Job): TemplateResult | null {
  const media = mediaOf(job);
  if (!media.length) return null;
  // lit-html calls a ref with undefined when it lets go of the element, hence the check. The
  // function is new at each drawing, so it runs again each time with the current media.
  return html`<h3>پیوستها (${media.length})</h3>
    <div ${ref((strip) => strip && drawAttachmentStrip(strip as HTMLElement, media))}></div>`;
}

export function mediaSection(job: Job): TemplateResult {
  const media = mediaOf(job);
  const choice = {
    empty: "پیوستی ثبت نشده.",
    together: true,
    // The position is turned into the item itself here, against the list that was drawn, so the
    // removal does not depend on positions that may have shifted since.
    remove: (position: number) => removeJobProfileMedia(job.id, media[position]!),
  };
  const button = (text: string, choice: FileChoice) =>
    html`<button class="btn-neutral" type="button" @click=${() => addJobProfileMedia(job.id, choice)}>${text}</button>`;
  return html`<h3>پیوستها</h3>
    <div ${ref((rows) => rows && drawAttachments(rows as HTMLElement, media, choice))}></div>
    <div class="buttons">
      ${button("📷 عکس", { accept: PICTURES })}
      ${button("📎 فایل", { accept: "*/*" })}
      ${button("دوربین", { accept: PICTURES, camera: true })}
    </div>`;
}

/** Files on their way to a job: its profile is neither saved nor cancelled without them. */
let pending = 0;
export const mediaPending = (): boolean => pending > 0;

const CAPS = { maxImageBytes: 400_000 };

async function take(choice: FileChoice): Promise<MediaItem | null> {
  const file = await chooseFile(choice);
  // The button decides the reader, not the file: a photo chosen through the general file button
  // goes through readMediaFile.
  return choice.accept === PICTURES ? readPicture(file, CAPS) : readMediaFile(file, undefined, CAPS);
}

async function addJobProfileMedia(id: string, choice: FileChoice): Promise<void> {
  // A count and not a flag: with two files on their way, the first to finish leaves 1, and the
  // profile still waits.
  pending++;
  try {
    const item = await orBack(() => take(choice));
    if (!item) return;
    // The list is read from the job at the time of writing, so a file that was added while this
    // one was being read is kept.
    changeShownJob(id, (job) => {
      job.media = [...mediaOf(job), item];
    });
  } finally {
    // Runs for an abandoned choice and for an error as well, or the profile would wait for ever.
    // The count drops before the redraw, which may ask for it.
    pending--;
    redraw.profile();
  }
}

function removeJobProfileMedia(id: string, item: MediaItem): void {
  if (!confirm("این پیوست حذف شود؟")) return;
  changeShownJob(id, (job) => {
    job.media = withoutItem(mediaOf(job), item);
  });
  redraw.profile();
}
