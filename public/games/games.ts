/*
 * Runs the games page as four screens, of which one is visible at a time: hub, menu, settings and
 * play. Choosing a card sets the current game and opens its menu, from where a round is started,
 * taken up again or given up. A round ends through the rules in roundOver or by the player in
 * giveUp; both submit the points and return to the menu. Leaving the play screen in another way
 * pauses the round, which stores it, so hub and menu can offer to go on by asking for a stored
 * session.
 */
import "../shell/app-mode.ts";
import { html, nothing, render } from "lit-html";
import { faDigits } from "../common/money.ts";
import { highScore, submitScore } from "../core/games/scores.ts";
import { loadSession } from "../core/games/sessions.ts";
import { onBack } from "../shell/back-nav.ts";
import { startScreen } from "../shell/screen.ts";
import { byId } from "../ui/dom.ts";
import { toast, vibe } from "./feedback.ts";
import { drawLeaderboard } from "./leaderboard.ts";
import { type Ended, endRound, pauseRound, restRound, startRound, worthOf } from "./round.ts";
import { drawSettings } from "./settings-view.ts";
import { type LastRound, openShareScore } from "./share.ts";
import { GAMES, type GameEntry } from "./table.ts";

type Screen = "hub" | "menu" | "settings" | "play";

let screen: Screen = "hub";
let game: GameEntry = GAMES[0]!;
/** The game whose scores the hub shows. */
let boardOf = game.id;
/** What the menu tells of the round that has just ended. */
let last: (LastRound & { record: boolean }) | null = null;

/**
 * The keys are also the ids of the page's elements. The play screen has nothing to draw here,
 * since play fills it after showing it.
 */
const SCREENS: Record<Screen, () => void> = {
  hub: drawHub,
  menu: drawMenu,
  settings: () => drawSettings(byId("settings"), game.id, () => show("menu")),
  play: () => {},
};

/**
 * The screen is made visible before its drawing function runs. This is the one place that changes
 * screen, which the back button relies on.
 */
function show(next: Screen): void {
  screen = next;
  for (const name of Object.keys(SCREENS)) byId(name).hidden = name !== next;
  SCREENS[next]();
  scrollTo(0, 0);
}

function drawHub(): void {
  const card = (entry: GameEntry) => {
    // A stored session is what marks a round as unfinished, here and in the menu.
    const going = !!loadSession(entry.id);
    const best = highScore(entry.id);
    return html`<button type="button" class="card game-card ${going ? "going" : ""}" data-game=${entry.id}
      @click=${() => openMenu(entry)}>
      <span>${entry.em}</span><b>${entry.tt}</b><small>${entry.ds}</small>
      <small>رکورد: ${best || "—"}${going ? " · ادامه" : ""}</small></button>`;
  };
  // A tap on a leaderboard tab changes boardOf and draws the hub again; the current game stays as
  // it is.
  render(
    html`${drawLeaderboard(boardOf, (id) => {
      boardOf = id;
      drawHub();
    })}
    <div class="game-cards">${GAMES.map(card)}</div>`,
    byId("hub"),
  );
}

function openMenu(entry: GameEntry): void {
  game = entry;
  // Otherwise the result of a round of another game would show in this menu.
  last = null;
  show("menu");
}

function drawMenu(): void {
  const going = !!loadSession(game.id);
  render(
    html`<h2>${game.em} ${game.tt}</h2>
      ${last ? resultCard(last) : nothing}
      <div class="stack">
        <button id="startGame" type="button" class="btn-primary" @click=${play}>${going ? "▶ ادامه" : "▶ شروع"}</button>
        ${
          last
            ? html`<button id="shareScore" type="button" class="btn-accent" @click=${() => last && openShareScore(last)}>📤 اشتراکگذاری این امتیاز</button>`
            : nothing
        }
        <button type="button" class="btn-neutral" @click=${() => show("settings")}>⚙ تنظیمات</button>
        ${going ? html`<button id="endGame" type="button" class="btn-danger" @click=${giveUp}>⏹ پایان بازی</button>` : nothing}
        <button type="button" class="btn-neutral" @click=${() => show("hub")}>خروج</button>
      </div>`,
    byId("menu"),
  );
}

const resultCard = ({ win, points, record }: LastRound & { record: boolean }) => html`
  <div class="card game-result">
    <span>${win ? "🥳" : "😢"}</span>
    <h3>${record ? `${win ? "شما بردید! " : "پایان بازی · "}🏆 بالاترین رکورد!` : win ? "شما بردید!" : "شما باختید!"}</h3>
    <p>امتیاز این دور: ${faDigits(points)}</p>
  </div>`;

function play(): void {
  show("play");
  // each round has a box of its own: what a former one still does is not seen
  const box = document.createElement("div");
  // The former box leaves the page, so a timer of an old round that still draws does so out of
  // sight.
  byId("playBody").replaceChildren(box);
  // Read only now that the screen is visible and the box is in it, for a hidden one measures 0. A
  // box of 320 gives 320, one of 500 gives 360, and 0 falls back to 360.
  const width = Math.min(360, box.clientWidth || 360);
  startRound(game.id, game.game, { box, live: byId("liveSc"), hint: byId("playHint"), width }, roundOver);
}

/** The rules have ended the round. */
function roundOver({ message, win, points, best }: Ended): void {
  if (!win) vibe(120);
  // his best reached once more is one too
  const record = points > 0 && points >= best;
  // best dates from before the round, so neither this nor the scores tracked during play can hide
  // a record.
  submitScore(game.id, points);
  // Set before the menu is shown, which draws the result card and the share button from it.
  last = { game, win, points, record };
  boardOf = game.id;
  const sum = record ? ` · 🏆 این بالاترین رکورد شماست: ${points}` : points ? ` · امتیاز: ${points}` : "";
  toast(message + sum);
  show("menu");
}

/** The player ends the round that is stored. */
function giveUp(): void {
  if (!confirm("بازی فعلی تمام شود؟ پیشرفت این دور پاک میشود.")) return;
  // Must come before endRound, which clears the stored round and the mark that it was begun on
  // this visit; the points depend on both.
  const { points, best } = worthOf(game.id, game.game);
  submitScore(game.id, points);
  endRound(game.id);
  // A round given up gets no result card, only the toast.
  last = null;
  boardOf = game.id;
  // For example, 50 points against a best of 40 are told as a record, and 30 as a score with the
  // record beside it.
  if (!points) toast("بازی پایان یافت — دفعه بعد از اول شروع میشود");
  else if (points > best) toast(`بازی پایان یافت · 🏆 بالاترین رکورد شما: ${points}`);
  else toast(`بازی پایان یافت · امتیاز: ${points}${best ? ` (رکورد: ${best})` : ""}`);
  show("menu");
}

/** Where a press of the back button leads within the page; from the hub it leaves. */
const BACK: Partial<Record<Screen, Screen>> = { play: "hub", menu: "hub", settings: "menu" };

startScreen(() => {
  byId("stopGame").onclick = () => {
    // Pausing stores the round first, so the menu drawn next finds it and offers to go on.
    pauseRound();
    show("menu");
  };
  onBack(() => {
    const to = BACK[screen];
    // The hub has no entry in BACK; false leaves the press to onBack.
    if (!to) return false;
    pauseRound();
    show(to);
    return true;
  });
  // Storing at this moment keeps what was played since the last timed save. With no round running,
  // restRound does nothing.
  document.addEventListener("visibilitychange", () => document.hidden && restRound());
  window.addEventListener("pagehide", restRound);
  show("hub");
});
