/*
 * Cuts the stored chat history off at one disk operation after another and checks that nothing
 * already stored is lost. A calm run first notes what is held after each step. The same steps are
 * then run with the disk failing at operation 1, 2, 3 and so on, until a run gets through whole.
 * After each cut the state must be one the calm run knew, and the remaining steps must lead to the
 * same end.
 */
import assert from "node:assert/strict";
import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { after, mock, test } from "node:test";
import { isDeepStrictEqual } from "node:util";
import { type History, openHistory, type StoredMessage } from "../../server/relay/history.ts";

const folder = fs.mkdtempSync(join(tmpdir(), "history-"));
after(() => fs.rmSync(folder, { recursive: true }));

const message = (id: string, text = "") =>
  ({ type: "msg", id, from: "ali", to: "sara", text }) as StoredMessage;
/**
 * Id and text in one string, so that two states can be compared as plain lists.
 */
const held = (history: History) => history.of("ali").map(({ message: { id, text } }) => `${id} ${text}`);

/**
 * Whether the work came to the given step on the disk. From there on nothing reaches it any more; of a text written with
 * that step, half does.
 */
function isCutOffAt(step: number, work: () => void): boolean {
  const { writeSync, writeFileSync, ftruncateSync, renameSync, copyFileSync, rmSync } = fs;
  const real = { writeSync, writeFileSync, ftruncateSync, renameSync, copyFileSync, rmSync };
  // Counts down with every disk call. For step 3, two calls go through, the third does its half
  // and throws, and all later ones throw at once.
  let left = step;
  const dying =
    (act: (...given: any[]) => unknown, half?: (...given: any[]) => unknown) =>
    (...given: any[]) => {
      if (--left > 0) return act(...given);
      if (left === 0) half?.(...given);
      throw new Error("cut off");
    };
  Object.assign(fs, {
    writeSync: dying(writeSync, (fd, bytes, from, length, at) => writeSync(fd, bytes, from, length >> 1, at)),
    writeFileSync: dying(writeFileSync, (to, text) => writeFileSync(to, text.slice(0, text.length >> 1))),
    ftruncateSync: dying(ftruncateSync),
    renameSync: dying(renameSync),
    copyFileSync: dying(copyFileSync),
    rmSync: dying(rmSync),
  });
  // Without this, modules that import these functions by name would go on calling the real ones.
  syncBuiltinESMExports();
  try {
    work();
  } catch (error) {
    // With calls still left nothing was cut off, so the error comes from the work itself and must
    // not be swallowed.
    if (left > 0) throw error;
  } finally {
    Object.assign(fs, real);
    syncBuiltinESMExports();
  }
  return left <= 0;
}

test("killed at whatever moment, or with a disk that fails for a while, it keeps all that was stored and goes on", (t) => {
  t.after(() => mock.restoreAll());
  // Keeps the errors that a failing disk brings about out of the test's output.
  mock.method(console, "error", () => {});
  const long = "x".repeat(40_000);
  // Steps are kept as functions of a history, because the same list is run on a new one for every
  // moment.
  const steps: ((history: History) => void)[] = [];
  const add = (id: string, text?: string) => steps.push((history) => history.add(message(id, text)));
  const edit = (id: string, text: string) =>
    steps.push((history) => history.change(history.find({ from: "ali", id })!, { text }));
  // blanks and log outgrow the file, and an id comes again when its first message is gone
  for (const id of ["a", "b", "c"]) add(id, long);
  edit("a", "better");
  edit("c", "ب");
  for (const id of ["d", "e", "a", "f"]) add(id, long);
  edit("a", "best");
  // Four texts of 400,000 come to 1.6 million, enough to make the log pass its million bytes.
  for (let n = 0; n < 4; n++) edit("f", `${n}${"x".repeat(400_000)}`);
  add("g");

  const calm = join(folder, "calm.json");
  const history = openHistory(calm, 3);
  // states[n] is what is held after n steps, beginning with nothing, and the count in done below
  // points into it.
  const states: string[][] = [[]];
  for (const step of steps) {
    step(history);
    states.push(held(history));
  }
  assert.deepEqual(states.at(-1), ["a best", `f 3${"x".repeat(400_000)}`, "g "]);
  assert.ok(!fs.existsSync(`${calm}.changes`), "a log of a million bytes has gone into the file");

  for (let moment = 1, isCutOff = true; isCutOff; moment++) {
    // When killed, the file is opened anew. Otherwise the same history lives on in memory and
    // finds the disk working again.
    for (const isKilled of [true, false]) {
      const file = join(folder, `${moment} ${isKilled}.json`);
      // A key that is not the history's own must outlast every rewrite of the file.
      fs.writeFileSync(file, '{"kept":1}');
      let history = openHistory(file, 3);
      // Declared outside the work, so that after the cut it still tells which step was under way.
      let done = 0;
      isCutOff = isCutOffAt(moment, () => {
        for (; done < steps.length; done++) steps[done]!(history);
      });
      if (isKilled) {
        // and the next starts as well
        for (const early of [1, 2, 3, 4]) isCutOffAt(early, () => openHistory(file, 3));
        history = openHistory(file, 3);
      }
      // the step that was cut off is there or not
      if (isKilled && isDeepStrictEqual(held(history), states[done + 1])) done++;
      else assert.deepEqual(held(history), states[done], `cut off at ${moment}`);
      for (const step of steps.slice(done)) step(history);
      assert.deepEqual(held(openHistory(file, 3)), states.at(-1), `cut off at ${moment}, gone on`);
      assert.equal(JSON.parse(fs.readFileSync(file, "utf8")).kept, 1);
    }
  }
});
