/*
 * Draws the ranking of one game: a tab for each game, the top rows, and the player's own row with
 * his place when there is one. It keeps no state: a tap on a tab is reported through choose, and
 * the caller draws again with the new id. A tap on a row opens that player's profile.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { faDigits } from "../common/money.ts";
import { type LeaderboardEntry, leaderboard, playerId, standing } from "../core/games/scores.ts";
import { openPage } from "../shell/links.ts";
import { dot } from "../ui/dotted.ts";
import { GAMES } from "./table.ts";

/**
 * Place 1 takes the first medal; from place 4 on there is none and the number is shown.
 */
const MEDALS = ["🥇", "🥈", "🥉"];

/** The best players of a game; `choose` is told of a tap on another game's tab. */
export function drawLeaderboard(gameId: string, choose: (gameId: string) => void): TemplateResult {
  const { top, own, place, between } = standing(leaderboard(gameId));
  // at is the place counted from 1, not the index in the list.
  const row = (entry: LeaderboardEntry, at: number) => html`
    <button type="button" class="rank" data-place=${at} title="مشاهده پروفایل" @click=${() => openPlayer(entry)}>
      <span>${MEDALS[at - 1] ?? faDigits(at)}</span><b>${entry.name || "بازیکن"}</b><span>${faDigits(Number(entry.score) || 0)}</span>
    </button>`;
  return html`<section class="card leaderboard">
    <h2>🏆 لیدربورد</h2>
    <div class="chips">${GAMES.map(
      ({ id, em, tt }) => html`<button type="button" class="chip ${id === gameId ? "active" : ""}"
        @click=${() => choose(id)}>${em} ${tt}</button>`,
    )}</div>
    ${
      top.length
        ? top.map((entry, at) => row(entry, at + 1))
        : html`<p class="empty">هنوز امتیازی برای این بازی ثبت نشده<small>با هر رکورد جدید خودکار اینجا میآید</small></p>`
    }
    ${
      own
        ? html`<div class="own-rank">${row(own, place)}
            <small>رتبه شما: ${faDigits(place)}${between ? html`${dot}${faDigits(between)} نفر بین شما و رتبه ۱۰` : ""}</small></div>`
        : nothing
    }
  </section>`;
}

function openPlayer({ userId, name }: LeaderboardEntry): void {
  // A missing id becomes an empty string, which is caught below instead of opening a profile
  // without an id.
  const id = String(userId ?? "");
  if (!id) alert("شناسه این بازیکن مشخص نیست");
  else if (id === playerId()) openPage("profile");
  else openPage("user_profile", { id, name: name || "بازیکن" });
}
