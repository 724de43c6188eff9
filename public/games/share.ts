/*
 * Turns the result of a round into a picture and posts it, to everyone or to chosen friends.
 * openShareScore keeps the round and opens a sheet; the choice made there leads to post, at once
 * or after the friends are picked. post draws the score on a canvas, stores the picture and then
 * adds a post that refers to it by its media id.
 */
import { html } from "lit-html";
import { faDigits } from "../common/money.ts";
import { addPost } from "../core/community/own-posts.ts";
import { PelmaroMedia } from "../media/media-store.ts";
import { chooseFriends } from "../sheets/choose-friends.ts";
import { cancelButton, listSheet } from "../ui/drawn-sheet.ts";
import { toast } from "./feedback.ts";
import type { GameEntry } from "./table.ts";

/** A round's score as a picture among the work samples. */

export interface LastRound {
  game: GameEntry;
  win: boolean;
  points: number;
}

/**
 * Has no value until openShareScore sets it, which must happen before the sheet opens, as post
 * reads it without a check.
 */
let shared: LastRound;

export function openShareScore(round: LastRound): void {
  shared = round;
  sheet.open();
}

const sheet = listSheet("shareScoreSheet", () => ({
  title: "کجا اشتراک شود؟",
  body: html`<div class="stack">
    <button type="button" class="btn-primary" data-share="public" @click=${() => choose("public")}>🌐 عمومی (نمونه کارهای دیگران)</button>
    <button type="button" class="btn-accent" data-share="friends" @click=${() => choose("friends")}>👥 دوستان</button>
  </div>`,
  actions: cancelButton(),
}));

function choose(where: "public" | "friends"): void {
  // Closed first, so the friends' sheet does not open on top of this one.
  sheet.close();
  if (where === "public") void post("public", []);
  else chooseFriends("انتخاب از دوستان", (friends) => void post("private", friends));
}

async function post(visibility: "public" | "private", privateUsers: string[]): Promise<void> {
  // Taken out before the first await, so picture, caption and scores stay those of one round even
  // if another is shared meanwhile.
  const { game, win, points } = shared;
  const picture = drawScore(shared);
  if (!picture) return toast("ساخت تصویر ممکن نشد");
  try {
    // The picture is stored before the post because the post needs its id, type and size. If this
    // fails, no post is added and the player gets the error toast.
    const {
      id: mediaId,
      mime,
      size,
    } = await PelmaroMedia.putDataUrl(picture, { name: "score.jpg", kind: "portfolio" });
    const media = [{ type: "image", mediaId, name: "score.jpg", mime, size, data: "" }];
    const caption = `${win ? "برد در " : "نتیجه "}${game.tt} · امتیاز این دور: ${points} ${win ? "🥳" : "😢"}`;
    const stored = addPost(
      { media, caption, visibility, privateUsers },
      { title: `امتیاز ${game.tt}`, fromGame: true, gameId: game.id, gameScore: points, gameWin: win },
    );
    // Without its post nothing would refer to the picture, so it is removed again.
    if (!stored) await PelmaroMedia.remove(mediaId);
    else toast(visibility === "public" ? "در نمونه کارهای عمومی ثبت شد" : "برای دوستان ثبت شد");
  } catch {
    toast("خطا در ذخیره پست");
  }
}

/**
 * Width and height of the square picture in pixels; the heights passed to write are measured
 * against it.
 */
const SIDE = 720;

/** A JPEG as a data URL; null when it cannot be drawn. */
function drawScore({ game, win, points }: LastRound): string | null {
  const canvas = document.createElement("canvas");
  canvas.width = SIDE;
  canvas.height = SIDE;
  const pen = canvas.getContext("2d");
  if (!pen) return null;
  const background = pen.createLinearGradient(0, 0, SIDE, SIDE);
  // Green at the top left for a win and red for a loss, both running into the same dark tone at
  // the bottom right.
  background.addColorStop(0, win ? "#14532d" : "#7f1d1d");
  background.addColorStop(1, "#0f172a");
  pen.fillStyle = background;
  // Covers the whole square: JPEG has no transparency, and bare parts would come out black.
  pen.fillRect(0, 0, SIDE, SIDE);
  pen.textAlign = "center";
  // Persian lines with digits and punctuation need this base direction to come out in the right
  // order.
  pen.direction = "rtl";
  // Centres a line on x = 360; y is its baseline, so larger fonts need more room above. The font
  // is set before the text is drawn, as it holds only for what follows.
  const write = (text: string, font: string, color: string, y: number) => {
    pen.font = `${font} "Vazirmatn Variable", sans-serif`;
    pen.fillStyle = color;
    pen.fillText(text, SIDE / 2, y);
  };
  write(win ? "شما بردید!" : "شما باختید!", "bold 64px", "#fff", 200);
  write(win ? "🥳" : "😢", "120px", "#fff", 340);
  write(game.tt, "bold 42px", "#fff", 430);
  write(`امتیاز: ${faDigits(points)}`, "bold 56px", "#fbbf24", 520);
  write("پلمارو · سرگرمی", "28px", "#94a3b8", 620);
  try {
    return canvas.toDataURL("image/jpeg", 0.85);
  } catch {
    // Null, like a missing pen, makes post stop with a toast before anything is stored.
    return null;
  }
}
