/*
 * Builds the cards for media storage and for the cache of the application's files. Their texts
 * live in `told`: the actions write to it, and the template reads it at the next draw. Because the
 * actions don't draw by themselves, their buttons go through `act`, and a caller of `measure` from
 * outside has to draw afterwards.
 */
import { html, type TemplateResult } from "lit-html";
import { messageOf } from "../common/errors.ts";
import { sizeLabel } from "../common/sizes.ts";
import { AppDB } from "../core/store/db.ts";
import { PelmaroMedia } from "../media/media-store.ts";
import { AppCache } from "../shell/cache-bust.ts";

/** How much room the records and pictures take, and the files of the application itself. */

const told = { usage: "", moved: "", cache: "" };

export function maintenance(draw: () => void): TemplateResult {
  const act = (action: () => Promise<unknown>) => async () => {
    // The action runs up to its first `await` before `draw()`, so the progress text that it sets
    // first becomes visible; the second draw shows the result. `measure` thus shows "در حال
    // محاسبه…" and then the figures.
    const done = action();
    draw();
    await done;
    draw();
  };
  return html`
    <section class="card">
      <h3>فضای رسانه (عکس و فیلم)</h3>
      <p class="muted">عکسها و فیلمها در حافظه بزرگ برنامه ذخیره میشوند، نه در حافظه کوچک متن؛ فضای آن فقط به فضای خالی گوشی بستگی دارد.</p>
      <p id="mediaUsageMsg" role="status">${told.usage}</p>
      <div class="stack">
        <button class="btn-neutral" type="button" @click=${act(measure)}>بروزرسانی وضعیت فضا</button>
        <button class="btn-neutral" type="button" @click=${act(movePictures)}>انتقال عکسهای قدیمی به حافظه بزرگ</button>
      </div>
      <p id="mediaMigrateMsg" class="note-line" role="status">${told.moved}</p>
    </section>
    <section class="card">
      <h3>مدیریت کش</h3>
      <p>اگر بعد از آپدیت ظاهر اپ عوض نشد، کش را پاک کنید.</p>
      <p class="muted">دادههای شما (مشتری، فاکتور و …) پاک نمیشود؛ فقط فایلهای ظاهری تازه میشود.</p>
      <div class="stack">
        <button class="btn-neutral" type="button" @click=${act(reload)}>پاکسازی کش و بارگذاری مجدد</button>
        <button class="btn-neutral" type="button" @click=${act(clear)}>فقط پاکسازی کش (بدون رفرش)</button>
      </div>
      <p id="cacheMsg" class="note-line" role="status">${told.cache}</p>
      <p class="muted">پاک کردن «دادههای سایت» در تنظیمات مرورگر گوشی همه اطلاعات شما را هم پاک میکند؛ اول پشتیبان بگیرید.</p>
    </section>`;
}

export async function measure(): Promise<void> {
  told.usage = "در حال محاسبه…";
  // two bytes a character; in whole kilobytes a small store would have none
  const text = sizeLabel(Math.max(1, AppDB.storageSizeKB()) * 1024 * 2);
  // The text size is worked out before this, so both outcomes can show it. A store reported as 0
  // KB counts as 1, giving 1 × 1024 × 2 = 2048 bytes; 3 KB gives 6144.
  try {
    const { count, bytes } = await PelmaroMedia.estimateUsage();
    told.usage = `رسانه IndexedDB: ${count} فایل / ${sizeLabel(bytes)}  |  داده متنی localStorage: حدود ${text}`;
  } catch {
    told.usage = `محاسبه ناموفق — داده متنی: حدود ${text}`;
  }
}

async function movePictures(): Promise<void> {
  told.moved = "در حال انتقال…";
  try {
    const { moved, failed, keys } = await PelmaroMedia.migrateLocalStorageMedia();
    // Zero failures and an empty key list turn into empty strings and are filtered out: 5 moved
    // without failure reads just "منتقل شد: 5".
    told.moved = [
      `منتقل شد: ${moved}`,
      failed ? `ناموفق: ${failed}` : "",
      keys.length ? `کلیدها: ${keys.join(", ")}` : "",
    ]
      .filter(Boolean)
      .join(" | ");
    // The move makes the usage figures stale, so they are taken again before the second draw.
    await measure();
  } catch (error) {
    told.moved = `خطا: ${messageOf(error)}`;
  }
}

async function reload(): Promise<void> {
  told.cache = "در حال پاکسازی…";
  await AppCache.hardReload();
}

async function clear(): Promise<void> {
  told.cache = "در حال پاکسازی…";
  // A falsy answer is told as having no connection, with the cache kept.
  told.cache = (await AppCache.renew())
    ? "کش پاک شد. یکبار صفحه را کامل ببندید و دوباره باز کنید."
    : "اینترنت وصل نیست؛ کش پاک نشد تا برنامه بدون اینترنت هم باز شود.";
}
