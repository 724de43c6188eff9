import { loadPosts, type PortfolioPost } from "../core/community/posts.ts";
import type { Person } from "../core/social/people.ts";
import { postHtml } from "../sheets/posts/card.ts";
import { drawSheets, formSheet } from "../ui/drawn-sheet.ts";

/** The posts of one person below each other. */

let owner = "";
let shown: PortfolioPost[] = [];

const feed = formSheet(
  "postFeed",
  () => ({ title: `پستهای ${owner}`, body: shown.map((post) => postHtml(post, { changed })) }),
  { full: true },
);

export function openFeed(person: Person, posts: PortfolioPost[], at: number): void {
  if (!posts.length) return;
  owner = person.name;
  shown = posts;
  feed.open(() => {
    shown = [];
  });
  // the tapped post comes to the top
  document.querySelectorAll("#postFeed .post")[at]?.scrollIntoView();
}

/** The posts may have been changed by a screen beside this one: what is stored now is drawn. */
function changed(): void {
  const stored = loadPosts();
  shown = shown.map((post) => stored.find(({ id }) => id === post.id) ?? post);
  drawSheets();
}
