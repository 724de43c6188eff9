/*
 * Checks the question board, its points and its attachment limits against a seeded store.
 * Questions and answers are made through the same functions the tests examine, and results are
 * read back from the store or through findQuestion and ownFigures. Points are kept apart from the
 * board, so solving and deleting have to change both together. Tests that need another author's
 * question seed it directly, because askQuestion writes in the name of the phone's user.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  addAnswer,
  askQuestion,
  attachmentRefusal,
  deleteAnswer,
  deleteQuestion,
  editAnswer,
  editQuestion,
  findQuestion,
  isOwn,
  parseTags,
  questions,
  solveQuestion,
  toggleReaction,
} from "../../public/core/community/questions.ts";
import { ownFigures } from "../../public/core/social/own-figures.ts";
import { alerts, phone, seed, stored } from "../store.ts";

const ask = (title = "کلید", tags = ["برق"]) => askQuestion({ title, body: "", tags, media: [] })!;
const points = () => stored<Record<string, unknown>>("pelmaro_solver_scores");

/** Somebody else's question and answer, as a restored backup holds them. */
const foreign = { id: "q1", title: "لامپ", body: "", author: "علی", authorId: "x", at: "1", status: "open" };

test("tags are found in whatever is typed, each once", () => {
  // Tags that differ only in case are one, and the first spelling stays. A word without the sign
  // is no tag, and a hyphen ends one, so #a-b gives a.
  for (const [text, tags] of [
    ["#Wall و #wall #WALL", ["Wall"]],
    ["نیم\u200cفاصله #نیم\u200cفاصله", ["نیمفاصله"]],
    ["#a-b #سلام؟ کلمه", ["a", "سلام؟"]],
    ["بدون نشان", []],
  ] as const) {
    assert.deepEqual(parseTags(text), tags, text);
  }
});

test("the search finds titles, texts and tags, newest first", () => {
  // The same word is a tag of the older question and the title of the newer, so one search must
  // find both and put q2 first.
  seed({
    pelmaro_qa_v2: [
      { ...foreign, tags: ["نقاشی"] },
      { ...foreign, id: "q2", title: "نقاشی", at: "2" },
    ],
  });
  // The sign is not part of what is looked for: #نقاشی also finds the plain title, and # alone
  // finds everything.
  for (const [search, found] of [
    ["#نقاشی", ["q2", "q1"]],
    ["#", ["q2", "q1"]],
    ["لامپ", ["q1"]],
    ["سیم", []],
  ] as const) {
    assert.deepEqual(
      questions(search).map(({ id }) => id),
      found,
      search,
    );
  }
});

test("the point goes with the chosen answer, and comes back with it", () => {
  seed({ myProfile: { userId: "me", displayName: "رضا" }, pelmaro_qa_v2: [foreign] });
  const { id } = ask();
  const first = addAnswer(id, { body: "الف", media: [] }, null)!.answers![0]!;
  addAnswer(id, { body: "ب", media: [] }, { id: first.id, author: "رضا", body: "الف" });
  assert.equal(solveQuestion("q1", "none"), false);
  assert.ok(solveQuestion(id, first.id));
  assert.equal(solveQuestion(id, first.id), false, "one question is worth one point");
  // The board of points is keyed by user id, with the display name beside it under the id and
  // __name.
  assert.deepEqual(points(), { me: 1, me__name: "رضا" });
  assert.equal(ownFigures().solverPoints, 1);
  assert.ok(deleteAnswer(id, first.id));
  // Without its chosen answer the question is open again and the point goes from 1 to 0. The
  // remaining answer can then be chosen for a new point, which deleting the question takes away
  // again.
  assert.deepEqual([findQuestion(id)!.status, points().me, ownFigures().solverPoints], ["open", 0, 0]);
  assert.ok(solveQuestion(id, findQuestion(id)!.answers![0]!.id));
  assert.ok(deleteQuestion(id));
  assert.equal(points().me, 0);
  assert.equal(deleteQuestion("q1"), false, "somebody else's stays");
});

test("what the user wrote before he had an account stays his, and his points go on", () => {
  seed({ deviceUserId: "d_1" });
  const { id } = ask();
  const { answers } = addAnswer(id, { body: "الف", media: [] }, null)!;
  solveQuestion(id, answers![0]!.id);
  // Read before the next seed, which sets up the store anew. The question still bears d_1 as its
  // author, and the kept deviceUserId is what ties it to the account u1.
  const board = stored("pelmaro_qa_v2");
  seed({
    deviceUserId: "d_1",
    myProfile: { userId: "u1", solverScore: 4 },
    pelmaro_qa_v2: board,
    pelmaro_solver_scores: points(),
  });
  assert.ok(isOwn(findQuestion(id)!));
  assert.ok(editQuestion(id, { title: "نو", body: "", tags: ["برق"], media: [] }));
  const next = ask();
  solveQuestion(next.id, addAnswer(next.id, { body: "ب", media: [] }, null)!.answers![0]!.id);
  // The account starts from its solverScore of 4, and the newly solved question makes it 5.
  assert.deepEqual([points().u1, ownFigures().solverPoints], [5, 5]);
  deleteQuestion(id);
  // The deleted question was solved as d_1, yet its point comes off the account's figure: 5 - 1 =
  // 4.
  assert.equal(ownFigures().solverPoints, 4);
});

test("an edited answer keeps its quote and reactions; nobody likes and dislikes it at once", () => {
  seed({ myProfile: { userId: "me" } });
  const { id } = ask();
  const quote = { id: "a", author: "علی", body: "ج" };
  const answer = addAnswer(id, { body: "الف", media: [] }, quote)!.answers![0]!;
  // The order matters: like comes last and takes the earlier dislike away, while fire stands apart
  // from both.
  for (const sign of ["dislike", "fire", "like"] as const) toggleReaction(id, answer.id, sign);
  editAnswer(id, answer.id, { body: "ب", media: [] });
  const { body, replyTo, reactions } = findQuestion(id)!.answers![0]!;
  assert.deepEqual([body, replyTo, reactions], ["ب", quote, { dislike: [], fire: ["me"], like: ["me"] }]);
});

test("a refused write changes neither board nor points, and takes no picture of a payment", () => {
  const proof = `data:image/jpeg;base64,${"a".repeat(3000)}`;
  seed({ payments: [1, 2, 3].map((id) => ({ id, amount: 1, proofImage: proof })) });
  const { id } = ask();
  const answer = addAnswer(id, { body: "الف", media: [] }, null)!.answers![0]!;
  // Twenty characters are too few for either write. Solving touches the board and the points, so a
  // refusal must leave both as they were; the points were never written and stay null.
  phone.limit = phone.size() + 20;
  const before = phone.getItem("pelmaro_qa_v2");
  assert.equal(solveQuestion(id, answer.id), false);
  assert.equal(askQuestion({ title: "x", body: "y".repeat(500), tags: ["x"], media: [] }), null);
  assert.deepEqual([phone.getItem("pelmaro_qa_v2"), points()], [before, null]);
  // The payment pictures would free enough room, but they are records and may not be given up for
  // a question.
  assert.equal(stored<any[]>("payments").filter(({ proofImage }) => proofImage).length, 3);
  assert.equal(alerts.at(-1), "ذخیره نشد — حافظه پر است.");
});

test("attachments keep within what the store can spare", () => {
  seed();
  // The refusal is worked out from the length of the data URL alone, so the other fields can stay
  // empty.
  const item = (length: number) =>
    ({ kind: "file", name: "", mime: "", size: 0, dataUrl: "x".repeat(length) }) as const;
  assert.equal(attachmentRefusal([], 700_000), "");
  assert.match(attachmentRefusal([], 700_001), /بزرگ است/);
  // Two of 700,000 make 1,400,000 and still pass. With 200,000 more the sum is 1,600,000, which is
  // refused although the new file alone is small enough.
  assert.equal(attachmentRefusal([item(700_000)], 700_000), "");
  assert.match(attachmentRefusal([item(700_000), item(700_000)], 200_000), /با هم/);
  // With four million characters already taken by other data, even a file well below the limit is
  // refused, to keep room for the invoices.
  phone.setItem("jobs", "x".repeat(4_000_000));
  assert.match(attachmentRefusal([], 200_000), /فاکتورها/);
});
