/*
 * Draws the workshop screen into `workshopBox` and carries out its actions. One module-level
 * `state` object feeds the lit-html templates; handlers change it, and `say` draws the whole
 * screen again. Actions such as joining or leaving go through `run`, which turns the text they
 * return, or their error, into the status line. Those that may change the workshop end in
 * `refreshActive`, which asks the server for the user's teams and settles which card shows. The
 * last known team is stored in AppDB, so that `boot` can show it before the server answers.
 */
import { html, nothing, render } from "lit-html";
import { messageOf } from "../common/errors.ts";
import { guest } from "../core/exchange/workshop/guest.ts";
import { hasExchanged } from "../core/exchange/workshop/team-state.ts";
import { PelmaroAuth } from "../core/social/auth-service.ts";
import { sessionToken } from "../core/social/session.ts";
import { AppDB } from "../core/store/db.ts";
import { openPage } from "../shell/links.ts";
import { startScreen } from "../shell/screen.ts";
import { byId } from "../ui/dom.ts";
import { field } from "../ui/fields.ts";
import { written } from "../ui/written.ts";
import { bringBack, type FormerState, formerStates, hasOwnBooks } from "./former-state.ts";
import { PelmaroTeam, saveOwnBooks, type Team } from "./team-service.ts";

/** The workshop that several phones share. */

declare module "../core/store/stored-keys.ts" {
  interface UserValues {
    /** The workshop as the server last told of it. */
    pelmaro_team_card: Team;
  }
}

const CARD = "pelmaro_team_card";

const state = {
  message: "",
  refused: false,
  name: "",
  code: "",
  /** The workshop that the user works in, as the server tells of it. */
  team: null as Team | null,
  /** He is a member of it no longer, while the phone still has its records. */
  shutOut: false,
  /** The workshops that he may choose from while he works in none: signing out has forgotten which it was. */
  others: [] as Team[],
  /** The list of the user's workshops, once he has asked for it. */
  list: "",
  busy: false,
};

/**
 * `shutOut` is asked before `team`, because `refreshActive` returns early on a shut-out and leaves
 * `state.team` set: the ordinary team card would show otherwise. Former states are offered without
 * a session too.
 */
function draw(): void {
  const signedIn = !!sessionToken();
  const states = formerStates();
  render(
    html`
      <p class="note-line ${state.refused ? "warn" : ""}" role="status">${state.message}</p>
      ${signedIn ? [accountCard(), state.shutOut ? shutOutCard() : state.team ? teamCard(state.team) : othersCard()] : signInCard()}
      ${states.length ? formerCard(states) : nothing}`,
    byId("workshopBox"),
  );
}

const signInCard = () => html`<section class="card">
  <p>باید آنلاین وارد شده باشی. اگر نیستی از صفحه ورود اقدام کن.</p>
  <div class="buttons">
    <button class="btn-primary" type="button" @click=${() => openPage("login")}>صفحه ورود</button>
    <button class="btn-neutral" type="button" @click=${boot}>بررسی نشست</button>
  </div>
</section>`;

function accountCard() {
  const { name, phone, role } = PelmaroAuth.getSession()?.user ?? {};
  return html`<section class="card">
    <span class="field-label">وضعیت حساب</span>
    <p><bdi>${written(name || phone || "")}</bdi> — نقش حساب: ${role ?? ""}</p>
    ${field("ساخت کارگاه جدید (مدیر)", state, "name", { placeholder: "نام کارگاه مثلاً برق ساختمان" })}
    <button class="btn-primary wide" type="button" @click=${create}>ساخت کارگاه</button>
    <hr>
    ${field("پیوستن با کد دعوت (کارگر)", state, "code", { id: "inviteCode", placeholder: "کد دعوت", latin: true })}
    <button class="btn-accent wide" type="button" @click=${join}>عضویت در کارگاه</button>
  </section>`;
}

const othersCard = () =>
  state.others.length
    ? html`<section class="card">
        <span class="field-label">کارگاههای من</span>
        ${state.others.map(
          (team) =>
            html`<button class="btn-neutral wide" type="button" @click=${() => choose(team)}><bdi>${written(team.name)}</bdi></button>`,
        )}
      </section>`
    : nothing;

const teamCard = ({ name, role, memberCount = 0, inviteCode }: Team) => html`<section class="card">
  <span class="field-label">کارگاه فعال</span>
  <h2><bdi>${written(name)}</bdi></h2>
  <p class="muted">نقش شما در کارگاه: ${role || "—"} | اعضا: ${memberCount}</p>
  <span class="field-label">کد دعوت</span>
  <p class="invite-code">${inviteCode || "—"}</p>
  <div class="buttons">
    <button class="btn-neutral" type="button" @click=${renewCode}>کد جدید</button>
    <button class="btn-primary" type="button" @click=${pullNow}>بروزرسانی الان</button>
  </div>
  ${role === "manager" ? uploadButton() : nothing}
  <div class="buttons"><button class="btn-neutral" type="button" @click=${showList}>لیست کارگاههای من</button></div>
  ${guest() ? leaveButton() : nothing}
  ${state.list ? html`<textarea id="teamList" readonly aria-label="لیست کارگاههای من" .value=${state.list}></textarea>` : nothing}
</section>`;

/** Nobody else's own customers and money belong there. */
const uploadButton = () =>
  html`<button class="btn-accent wide" type="button" @click=${upload}>ارسال دادهٔ محلی من به کارگاه (اولین بار)</button>`;

const leaveButton = () => html`<hr>
  <p class="muted">دادهٔ خودت در پشتیبانت مانده است و با بیرون آمدن به این گوشی برمیگردد.</p>
  <button class="btn-neutral wide" type="button" @click=${leave}>بیرون آمدن از کارگاه</button>`;

/**
 * The name comes from the stored card, which `refreshActive` does not overwrite once the user is
 * shut out.
 */
const shutOutCard = () => html`<section class="card">
  <span class="field-label">کارگاه</span>
  <h2><bdi>${written(AppDB.get(CARD)?.name)}</bdi></h2>
  <p>دیگر عضو این کارگاه نیستی، یا کارگاه بسته شده است. آنچه اینجا ثبت کنی به کسی نمیرسد.</p>
  <button class="btn-primary wide" type="button" @click=${leave}>بازگشت به دادهٔ خودم</button>
</section>`;

const formerCard = (states: FormerState[]) => html`<section class="card">
  <span class="field-label">دادهٔ کنار گذاشتهٔ این گوشی</span>
  <p class="muted">با بازگرداندن، دادهٔ الان هم همینجا نگه داشته میشود.</p>
  ${states.map(
    (former) =>
      html`<button class="btn-neutral wide" type="button" @click=${() => restore(former)}>بازگرداندن دادهٔ ${former.ofWorkshop ? "کارگاه، " : ""}${new Date(former.at).toLocaleString("fa-IR", { dateStyle: "medium", timeStyle: "short" })}</button>`,
  )}
</section>`;

/**
 * `refused` falls back to false, so any ordinary message also clears the warning look of the one
 * before.
 */
function say(message: string, refused = false): void {
  Object.assign(state, { message, refused });
  draw();
}

/** Runs one action at a time and tells how it went. */
async function run(action: () => Promise<string>, progress = "در حال ارتباط با سرور…"): Promise<void> {
  // No await lies between this check and the next line, so two quick taps cannot both get through.
  // The second is dropped, not queued.
  if (state.busy) return;
  state.busy = true;
  say(progress);
  try {
    // An empty text, as after a declined question, just clears the progress line.
    say(await action());
  } catch (error) {
    say(messageOf(error), true);
  } finally {
    state.busy = false;
  }
}

/**
 * The typed name is emptied only after the server has accepted it; a failed attempt leaves it in
 * the field for another try.
 */
const create = () =>
  run(async () => {
    await PelmaroTeam.create(state.name.trim());
    state.name = "";
    await refreshActive();
    return "کارگاه ساخته شد";
  });

/** Nobody's own books leave the phone unasked. */
const mayEnter = (): boolean => !hasOwnBooks() || confirm(ENTERING);

const ENTERING =
  "با ورود به کارگاه، مشتریها، کارها و حسابهای کارگاه جای دادهٔ خودت را روی این گوشی میگیرد.\nدادهٔ خودت در پشتیبان آنلاینت میماند و با بیرون آمدن از کارگاه برمیگردد.\nوارد کارگاه میشوی؟";

/**
 * Consent comes first, then saving the user's own books, then joining: if the saving throws, `run`
 * reports it and no workshop has been joined.
 */
const join = () =>
  run(async () => {
    if (!mayEnter()) return "";
    await saveOwnBooks();
    const { id, name } = await PelmaroTeam.join(state.code);
    state.code = "";
    // Replaces the progress text while the pull is still going on.
    say(`به کارگاه پیوستی: ${name}`);
    await PelmaroTeam.pull(id);
    await refreshActive();
    // Without an exchange the pull brought nothing to work with, so the message adds that the
    // user's own data is still in place.
    return hasExchanged(id) ? `به کارگاه پیوستی: ${name}` : `به کارگاه پیوستی: ${name}. ${UNUSED}`;
  });

const UNUSED =
  "کارگاه هنوز دادهای ندارد و دادهٔ خودت سر جایش است. وقتی مدیر دادهاش را فرستاد «بروزرسانی الان» را بزن.";

const leave = () =>
  run(async () => {
    if (!confirm("از کارگاه بیرون میآیی و دادهٔ خودت به این گوشی برمیگردد؟")) return "";
    const isSent = await PelmaroTeam.leave();
    // The user's own data is back by now, so a failed refresh must not turn the outcome into an
    // error.
    await refreshActive().catch(() => {});
    return isSent
      ? "دادهٔ خودت برگشت"
      : "دادهٔ خودت برگشت. بخشی از کارت در کارگاه به سرور نرسیده بود و همینجا کنار گذاشته شد.";
  });

/**
 * A manager is not asked before entering. The pull comes before `setActive`: if it throws, the
 * workshop that was active stays so.
 */
const choose = ({ id, name, role }: Team) =>
  run(async () => {
    if (role !== "manager" && !mayEnter()) return "";
    await PelmaroTeam.pull(String(id));
    PelmaroTeam.setActive(String(id));
    await refreshActive();
    return `کارگاه فعال: ${name}`;
  });

const renewCode = () =>
  run(async () => {
    const { inviteCode } = await PelmaroTeam.regenInvite(PelmaroTeam.getActiveId());
    // Only the code is replaced in the team at hand; `run` draws it with the closing message,
    // without asking for the teams again.
    if (state.team) state.team = { ...state.team, inviteCode };
    return "کد دعوت عوض شد";
  });

const pullNow = () =>
  run(async () => {
    const id = PelmaroTeam.getActiveId();
    // The question comes only before the first exchange, when the pull may put the workshop's data
    // in place of the user's own.
    if (!hasExchanged(id) && state.team?.role !== "manager" && !mayEnter()) return "";
    await PelmaroTeam.pull();
    return hasExchanged(id) ? "داده از سرور گرفته شد" : UNUSED;
  });

const upload = () =>
  run(async () => {
    const { count } = await PelmaroTeam.seedFromLocal();
    return `ارسال شد: ${count} مورد`;
  }, "در حال ارسال… این صفحه را باز نگه دار.");

const showList = () =>
  run(async () => {
    state.list = JSON.stringify(await PelmaroTeam.mine(), null, 2);
    return "";
  });

const restore = (former: FormerState) =>
  run(async () => {
    if (!confirm("این داده جای دادهٔ الان را بگیرد؟")) return "";
    // A workshop's state is about to take the place of what is on the phone, so the user's own
    // books are saved first; if that throws, nothing is brought back.
    if (former.ofWorkshop) await saveOwnBooks();
    await bringBack(former);
    await refreshActive().catch(() => {});
    return "دادهٔ پیشین برگشت";
  }, "");

/**
 * With teams 3 and 7, active "7" picks team 7. Active "9" means shut out for a guest; for anyone
 * else it falls back to team 3, which becomes the active one. With no active id `team` is null and
 * `others` is offered. Ids are compared as strings.
 */
async function refreshActive(): Promise<void> {
  const active = PelmaroTeam.getActiveId();
  showKnown(active);
  const teams = await PelmaroTeam.mine();
  state.others = teams;
  // `every` is true of an empty list, so a guest without any team counts as shut out.
  state.shutOut = !!guest() && teams.every(({ id }) => String(id) !== active);
  if (state.shutOut) return;
  state.team = active ? (teams.find(({ id }) => String(id) === active) ?? teams[0] ?? null) : null;
  if (!state.team) return;
  PelmaroTeam.setActive(String(state.team.id));
  AppDB.put(CARD, state.team, { refused: "" });
}

/** Without a network the card tells of the workshop as it was, and of none that the user has left. */
function showKnown(active: string): void {
  const isActive = (team: Team | null) => !!team && String(team.id) === active;
  // The stored card passes the same test as the one in memory; if neither matches the active id,
  // `team` becomes null.
  if (!isActive(state.team)) state.team = [AppDB.get(CARD)].find(isActive) ?? null;
}

/**
 * Draws the known team first, then the server's answer. Polling starts even if that request
 * failed, but not without a session.
 */
async function boot(): Promise<void> {
  if (!sessionToken()) return say("وارد حساب آنلاین نشدهای", true);
  showKnown(PelmaroTeam.getActiveId());
  say("");
  try {
    await refreshActive();
    draw();
  } catch (error) {
    say(messageOf(error), true);
  }
  PelmaroTeam.startPolling();
}

// Stands last, so that the constants above, such as `ENTERING`, are set before anything is drawn
// or tapped.
startScreen(() => void boot());
