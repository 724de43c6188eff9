import { newId, takenIn } from "../../common/ids.ts";
import { isObject, type Json } from "../../common/json.ts";
import { getText } from "../../common/texts.ts";
import { AppDB } from "../store/db.ts";

/** What somebody noted where the application did not work; it goes to the administrator with his activity. */
export interface BugNote {
  id: string;
  text: string;
  /** The name of the page on which it was written, and its file. */
  page: string;
  pageFile: string;
  createdAt: string;
  done: boolean;
  author: string;
}

const KEY = "bugReports";
const TEXTS = ["text", "message", "description", "body", "note", "content", "report"];
const UNKNOWN = "نامشخص";

const first = (from: Json, fields: readonly string[]): string =>
  String(fields.map((field) => from[field]).find(Boolean) ?? "");

/** Older versions and other devices kept the text under other names. */
function textOf(entry: unknown): string {
  if (!isObject(entry)) return String(entry ?? "").trim();
  const found = TEXTS.map((field) => entry[field]).find(Boolean);
  const text = isObject(found) ? found.text || found.message || found.value || JSON.stringify(found) : found;
  return String(text ?? "").trim();
}

function noteOf(entry: unknown): BugNote {
  const given = isObject(entry) ? entry : {};
  return {
    id: String(given.id || newId("bug")),
    text: textOf(entry),
    page: first(given, ["page", "pageName", "pageFile"]) || UNKNOWN,
    pageFile: first(given, ["pageFile"]),
    createdAt: first(given, ["createdAt", "date", "time"]) || new Date().toISOString(),
    done: !!given.done,
    author: first(given, ["author", "user", "by"]) || "کاربر",
  };
}

/** The notes, the newest first. What an entry lacked is stored with it: it keeps the id that it was given. */
export function loadNotes(): BugNote[] {
  const stored = AppDB.anyList(KEY).filter((entry) => isObject(entry) && !Array.isArray(entry)) as Json[];
  const notes = stored.map(noteOf);
  if (notes.some(({ id, text }, i) => id !== stored[i]!.id || text !== stored[i]!.text)) saveNotes(notes);
  return notes.map((note) => ({ ...note, text: note.text || "(بدون متن)" }));
}

export const saveNotes = (notes: readonly BugNote[]): boolean => AppDB.putAny(KEY, notes, { refused: "" });

/** Null for an empty text, or when the store refused. */
export function addNote(given: string, page: string, pageFile: string): BugNote | null {
  const text = given.trim();
  if (!text) return null;
  const notes = loadNotes();
  const author = getText("appRole") === "admin" ? "مدیر" : "کاربر";
  const createdAt = new Date().toISOString();
  const note = { id: newId("bug", takenIn(notes)), text, page, pageFile, createdAt, done: false, author };
  return saveNotes([note, ...notes]) ? note : null;
}

export function setNoteDone(id: string, done: boolean): BugNote | null {
  const notes = loadNotes();
  const note = notes.find((one) => one.id === id);
  if (!note) return null;
  note.done = !!done;
  return saveNotes(notes) ? note : null;
}

export const removeNote = (id: string): boolean => saveNotes(loadNotes().filter((note) => note.id !== id));

/** Takes in notes from elsewhere that are not here yet, by id and by text; answers how many. */
export function mergeNotes(list: unknown): number {
  const notes = loadNotes();
  const known = new Set(notes.flatMap(({ id, text }) => [id, text]));
  const before = notes.length;
  for (const entry of Array.isArray(list) ? list : []) {
    const note = noteOf(entry);
    if (!note.text || known.has(note.id) || known.has(note.text)) continue;
    known.add(note.id).add(note.text);
    notes.unshift(note);
  }
  return notes.length > before && saveNotes(notes) ? notes.length - before : 0;
}
