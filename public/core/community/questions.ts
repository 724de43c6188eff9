import { newestFirst } from "../../common/order.ts";
import { own } from "../../common/own.ts";
import type { MediaItem } from "../../common/records.ts";
import { finderOf } from "../../common/search.ts";
import { AppDB } from "../store/db.ts";
import { addSolverPoint, boardId, byViewer, ownBoardIds, revokeSolverPoint } from "./board-viewer.ts";

/** The board of questions and answers, which stays on this phone. Each change is made to the board as it is stored. */

interface Entry {
  id: string;
  body: string;
  author: string;
  authorId: string;
  authorAvatar: string;
  at: string;
  /** Held inline. */
  media?: MediaItem[];
  editedAt?: string;
}

export interface Quote {
  id: string;
  author: string;
  body: string;
}

export interface QaAnswer extends Entry {
  /** By reaction, the ids of those who chose it. */
  reactions?: Record<string, string[]>;
  /** The quoted answer as it was then. */
  replyTo?: Quote | null;
}

export interface QaQuestion extends Entry {
  title: string;
  tags?: string[];
  answers?: QaAnswer[];
  status: "open" | "solved";
  solvedAnswerId?: string | null;
  solvedAuthorId?: string | null;
  solvedAt?: string;
}

declare module "../store/stored-keys.ts" {
  interface UserLists {
    pelmaro_qa_v2: QaQuestion;
  }
}

const KEY = "pelmaro_qa_v2";

export const isOwn = ({ authorId }: Entry): boolean => ownBoardIds().has(authorId);
export const answersOf = ({ answers = [] }: QaQuestion): QaAnswer[] => answers;
export const findQuestion = (id: string): QaQuestion | null => AppDB.findById(KEY, id);

export function newBoardId(): string {
  const random = Math.random().toString(36).slice(2, 7).padEnd(5, "0");
  return `q${Date.now().toString(36)}${random}`;
}

/** What takes room from the business's records is refused rather than stored. */
const store = (questions: QaQuestion[]): boolean =>
  AppDB.put(KEY, questions, { refused: "ذخیره نشد — حافظه پر است." });

/** The changed question; null when there is none, nothing to change, or the store refused. */
function changeQuestion(
  id: string,
  change: (question: QaQuestion) => Partial<QaQuestion> | null,
): QaQuestion | null {
  const question = findQuestion(id);
  const changes = question && change(question);
  if (!changes) return null;
  const changed = { ...question, ...changes };
  return store(AppDB.list(KEY).map((one) => (one === question ? changed : one))) ? changed : null;
}

/** The tags of a text, each once, as first written. */
export function parseTags(text: string): string[] {
  const tags = new Map<string, string>();
  for (const [, run = ""] of text.matchAll(/#([\u0600-\u06ff\u200cA-Za-z0-9_]+)/g)) {
    const tag = run.replaceAll("\u200c", "");
    if (tag && !tags.has(tag.toLowerCase())) tags.set(tag.toLowerCase(), tag);
  }
  return [...tags.values()];
}

export function matchesSearch({ title, body, tags = [] }: QaQuestion, search: string): boolean {
  return finderOf(search.trim().replace(/^#/, ""))?.(title, body, ...tags) ?? true;
}

export const questions = (search = ""): QaQuestion[] =>
  newestFirst(
    AppDB.list(KEY).filter((question) => matchesSearch(question, search)),
    ({ at }) => at,
  );

/** What is typed into the sheet of a question. */
export interface QuestionText {
  title: string;
  body: string;
  tags: string[];
  media: MediaItem[];
}

/** Null when the store refused, which the user has been told. */
export function askQuestion(text: QuestionText): QaQuestion | null {
  const question: QaQuestion = {
    id: newBoardId(),
    ...text,
    ...byViewer(),
    answers: [],
    status: "open",
  };
  return store([question, ...AppDB.list(KEY)]) ? question : null;
}

const now = () => new Date().toISOString();

export const editQuestion = (id: string, text: QuestionText): QaQuestion | null =>
  changeQuestion(id, (question) => (isOwn(question) ? { ...text, editedAt: now() } : null));

/** What is typed into the sheet of an answer. */
export interface AnswerText {
  body: string;
  media: MediaItem[];
}

export const addAnswer = (question: string, text: AnswerText, replyTo: Quote | null): QaQuestion | null =>
  changeQuestion(question, (stored) => ({
    answers: [...answersOf(stored), { id: newBoardId(), ...text, ...byViewer(), reactions: {}, replyTo }],
  }));

function changeAnswer(
  question: string,
  id: string,
  change: (answer: QaAnswer) => Partial<QaAnswer> | null,
): QaQuestion | null {
  return changeQuestion(question, (stored) => {
    const answer = answersOf(stored).find((one) => one.id === id);
    const changes = answer && change(answer);
    if (!changes) return null;
    return { answers: answersOf(stored).map((one) => (one === answer ? { ...one, ...changes } : one)) };
  });
}

export const editAnswer = (question: string, id: string, text: AnswerText): QaQuestion | null =>
  changeAnswer(question, id, (answer) => (isOwn(answer) ? { ...text, editedAt: now() } : null));

export const ANSWER_REACTIONS = {
  like: "👍",
  dislike: "👎",
  fire: "🔥",
  ok: "✅",
  think: "💡",
  clap: "👏",
} as const;
export type AnswerReaction = keyof typeof ANSWER_REACTIONS;

const OPPOSITES: Partial<Record<AnswerReaction, AnswerReaction>> = { like: "dislike", dislike: "like" };

export function reactorsOf({ reactions }: QaAnswer, sign: AnswerReaction): string[] {
  const reactors = own(reactions, sign);
  return Array.isArray(reactors) ? reactors : [];
}

export const hasReacted = (answer: QaAnswer, sign: AnswerReaction): boolean =>
  reactorsOf(answer, sign).some((id) => ownBoardIds().has(id));

/** Sets the viewer's reaction or takes it back; nobody both likes and dislikes an answer. */
export const toggleReaction = (question: string, id: string, sign: AnswerReaction): QaQuestion | null =>
  changeAnswer(question, id, (answer) => {
    const mine = ownBoardIds();
    const others = (one: AnswerReaction) => reactorsOf(answer, one).filter((reactor) => !mine.has(reactor));
    const opposite = OPPOSITES[sign];
    if (hasReacted(answer, sign)) return { reactions: { ...answer.reactions, [sign]: others(sign) } };
    return {
      reactions: {
        ...answer.reactions,
        ...(opposite && { [opposite]: others(opposite) }),
        [sign]: [...others(sign), boardId()],
      },
    };
  });

/** Marks the answer that solved the asker's problem: its author gets a point. */
export const solveQuestion = (id: string, answerId: string): boolean =>
  AppDB.atomically(() => {
    const solved = changeQuestion(id, (question) => {
      const answer = answersOf(question).find((one) => one.id === answerId);
      if (!answer || !isOwn(question) || question.status === "solved") return null;
      return {
        status: "solved",
        solvedAnswerId: answerId,
        solvedAuthorId: answer.authorId,
        solvedAt: now(),
      };
    });
    const answer = solved && answersOf(solved).find((one) => one.id === answerId);
    return !!answer && addSolverPoint(answer.authorId, answer.author);
  });

/** With the answer that solved the question goes its point, and the question is open again. */
export const deleteAnswer = (id: string, answerId: string): boolean =>
  AppDB.atomically(() => {
    const before = findQuestion(id);
    const changed = changeQuestion(id, (question) => {
      const answer = answersOf(question).find((one) => one.id === answerId);
      if (!answer || !isOwn(answer)) return null;
      return {
        answers: answersOf(question).filter((one) => one !== answer),
        ...(isChosen(question, answer) && { status: "open", solvedAnswerId: null, solvedAuthorId: null }),
      };
    });
    const lost = changed && before?.status === "solved" && changed.status === "open";
    return !!changed && (!lost || revokeSolverPoint(before.solvedAuthorId));
  });

export const isChosen = ({ status, solvedAnswerId }: QaQuestion, { id }: QaAnswer): boolean =>
  status === "solved" && solvedAnswerId === id;

export const deleteQuestion = (id: string): boolean =>
  AppDB.atomically(() => {
    const question = findQuestion(id);
    if (!question || !isOwn(question)) return false;
    return (
      store(AppDB.list(KEY).filter((one) => one !== question)) &&
      (question.status !== "solved" || revokeSolverPoint(question.solvedAuthorId))
    );
  });

/** Attachments stand in the store that holds the invoices: in characters, each, those of one entry, and in all. */
const MOST_EACH = 700_000;
const MOST_TOGETHER = 1_500_000;
const FULL_KB = 4000;

const lengthOf = (media: readonly MediaItem[]): number =>
  media.reduce((sum, { dataUrl }) => sum + (dataUrl?.length ?? 0), 0);

/** Why an attachment of this many characters cannot join the others; empty when it can. */
export function attachmentRefusal(media: readonly MediaItem[], length: number): string {
  if (length > MOST_EACH) return "این فایل برای پرسش و پاسخ بزرگ است؛ هر پیوست حداکثر حدود ۵۰۰ کیلوبایت.";
  if (lengthOf(media) + length > MOST_TOGETHER)
    return "پیوستها با هم بیش از حدود ۱ مگابایت میشوند؛ یکی را حذف کنید.";
  if (AppDB.storageSizeKB() + (lengthOf(media) + length) / 1024 > FULL_KB)
    return "حافظه گوشی رو به پر شدن است و جا برای فاکتورها و کارها لازم است؛ پیوست اضافه نشد.";
  return "";
}
