import { idText } from "../common/ids.ts";
import { isObject, type Json, parsedObject } from "../common/json.ts";
import { getText } from "../common/texts.ts";
import { type FeedRow, loadFeed } from "../core/community/inbox.ts";

/** What users have contributed: out of their activity files, and out of the feed as the last pull brought it. */

export interface ActivityRow extends FeedRow {
  /** It stands on the server. */
  online?: true;
}

export const activityRows = (): ActivityRow[] => [
  ...loadFeed(),
  ...onlineRows(parsedObject(getText("pelmaro_online_feed"))),
];

function onlineRows({ comments, quotes, posts }: Json): ActivityRow[] {
  const common = ({ id, name, at }: Json) => ({
    id: idText(id),
    author: idText(name),
    at: idText(at),
    online: true as const,
  });
  return [
    ...records(comments).map(
      (comment): ActivityRow => ({
        ...common(comment),
        kind: "comment",
        text: idText(comment.text),
        itemKey: idText(comment.postId) || idText(comment.itemId),
      }),
    ),
    ...records(quotes).map(
      (quote): ActivityRow => ({
        ...common(quote),
        kind: "priceTip",
        price: quote.price,
        note: idText(quote.note),
        itemKey: idText(quote.itemId),
      }),
    ),
    ...records(posts).map(
      (post): ActivityRow => ({
        ...common(post),
        kind: "portfolio",
        text: idText(post.text),
        title: idText(post.title),
      }),
    ),
  ];
}

const records = (value: unknown): Json[] => (Array.isArray(value) ? value.filter(isObject) : []);

/** The id of the post that a row is about. */
export const postIdOf = ({ id, online, raw }: ActivityRow): string =>
  online ? id : idText(raw?.id) || id.replace(/^p_/, "");
