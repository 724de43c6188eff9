/*
 * Fetches, stores and shows the position of a job's place of work. The form's buttons write into
 * its draft, while the profile's card only reads. As a fetch can outlast the form, a map from
 * draft to job id lets a late position follow the draft into the saved job.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { Coordinates } from "../common/phone.ts";
import { currentPosition, mapLink, positionLabel, webMapLink } from "../common/position.ts";
import type { Job } from "../common/records.ts";
import { jobPosition } from "../core/jobs/record.ts";
import { written } from "../ui/written.ts";
import { changeShownJob, redraw } from "./screen-state.ts";

type Place = Pick<Job, "lat" | "lng">;

export const positionText = (place: Place): string => {
  const position = jobPosition(place);
  return position ? `موقعیت: ${positionLabel(position)}` : "";
};

/**
 * Keyed by the draft object and held weakly, so an entry goes away with its draft.
 */
const saved = new WeakMap<Place, string>();

/** The form of this place was saved in a job: a position that is still being fetched is added there. */
export const savedIn = (jobId: string, place: Place): void => void saved.set(place, jobId);

export function takePosition(place: Place, { latitude, longitude }: Coordinates): void {
  const position = { lat: latitude, lng: longitude };
  // The draft is written in any case; the job follows only if savedIn has tied the two. For a form
  // still open, it ends here and saving carries the position along.
  Object.assign(place, position);
  const jobId = saved.get(place);
  if (!jobId || !changeShownJob(jobId, (job) => void Object.assign(job, position))) return;
  redraw.list();
  redraw.profile();
}

/** The form's buttons for the place of work, which write into the draft. */
export function positionFields(place: Place, redraw: () => void): TemplateResult {
  // The button stays disabled while the fetch runs, so a second tap cannot start another. The
  // redraw at the end is the form's, as the parameter hides the imported one of the same name.
  const capture = async (event: Event) => {
    const button = event.target as HTMLButtonElement;
    button.disabled = true;
    try {
      takePosition(place, await currentPosition());
    } catch {
      alert(
        "موقعیت گرفته نشد. در تنظیمات گوشی برای پلمارو، موقعیت را روی «مجاز» بگذارید و GPS را روشن کنید.",
      );
    } finally {
      button.disabled = false;
      redraw();
    }
  };
  const clear = () => Object.assign(place, { lat: null, lng: null });
  const position = jobPosition(place);
  return html`
    <div class="buttons">
      <button class="btn-neutral" type="button" @click=${capture}>📍 ثبت موقعیت فعلی</button>
      <button class="btn-neutral" type="button" @click=${clear}>پاک کردن موقعیت</button>
    </div>
    <p class="muted">${position ? `موقعیت ثبت شد: ${positionLabel(position)}` : "موقعیت GPS ثبت نشده (اختیاری)"}</p>`;
}

export function addressCard(job: Job): TemplateResult {
  const position = jobPosition(job);
  // The dash stands only when both are missing; a position without an address still gets its map
  // links.
  if (!job.address && !position) return html`—`;
  // Stops clicks on the map links from reaching handlers of the elements around them, without
  // holding up the links.
  const stay = (event: Event) => event.stopPropagation();
  return html`<bdi>${written(job.address)}</bdi>${
    position
      ? html`<span class="buttons" @click=${stay}>
          <a class="btn-neutral" href=${mapLink(position.lat, position.lng)}>📍 باز کردن در اپ نقشه</a>
          <a class="btn-neutral" href=${webMapLink(position.lat, position.lng)} target="_blank"
            rel="noopener noreferrer">گوگلمپ</a></span>`
      : nothing
  }`;
}
