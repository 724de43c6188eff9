/*
 * These tests check that the message history survives a process that dies, or a disk that fails,
 * at any step of its writing. A first run without trouble records what the history holds after
 * each step. Then the same steps run again and again with the disk cut off one call later each
 * time, and the result is compared with that record. `isCutOffAt` does the cutting by replacing
 * functions of `node:fs` for a while, and tells when the steps no longer reach the cut.
 */
import assert from "node:assert/strict";
import fs from "node:fs";
import promises from "node:fs/promises";
import { syncBuiltinESMExports } from "node:module";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { after, mock, test } from "node:test";
import { isDeepStrictEqual } from "node:util";
import { settled } from "../../server/data-file.ts";
import { type History, openHistory, type StoredMessage } from "../../server/relay/history.ts";

const folder = fs.mkdtempSync(join(tmpdir(), "history-"));
after(() => fs.rmSync(folder, { recursive: true }));

const message = (id: string, text = "") =>
  ({ type: "msg", id, from: "ali", to: "sara", text }) as StoredMessage;
const held = (history: History) => history.of("ali").map(({ message: { id, text } }) => `${id} ${text}`);

/**
 * Whether the work came to the given step on the disk. From there on nothing reaches it any more; of a text written with
 * that step, half does.
 */
async function isCutOffAt(step: number, work: () => unknown): Promise<boolean> {
  // The real functions are taken before any is replaced: the wrappers call them, and they are put
  // back at the end.
  const { writeFileSync, ftruncateSync, renameSync, rmSync } = fs;
  const { open, rename, rm } = promises;
  let left = step;
  // One counter serves all wrapped functions, so a step is the nth disk call of whatever kind.
  // With 3, the first two calls go through, the third does its half if it has one and throws, and
  // all later ones throw at once.
  const dying =
    (act: (...given: any[]) => unknown, half?: (...given: any[]) => unknown) =>
    (...given: any[]) => {
      if (--left > 0) return act(...given);
      if (left === 0) half?.(...given);
      throw new Error("cut off");
    };
  const writing = (write: (to: any, text: any) => unknown) =>
    dying(write, (to, text) => write(to, text.slice(0, text.length >> 1)));
  Object.assign(fs, {
    writeFileSync: writing(writeFileSync),
    ftruncateSync: dying(ftruncateSync),
    renameSync: dying(renameSync),
    rmSync: dying(rmSync),
  });
  Object.assign(promises, {
    open: dying(async (...given) => {
      const file = await open(...(given as [string]));
      const write = writing((_, text) => fs.writeSync(file.fd, text));
      return Object.assign(file, { writeFile: async (text: Buffer) => write(file, text) });
    }),
    rename: dying(rename as () => unknown),
    rm: dying(rm as () => unknown),
  });
  // Named imports of a built-in module do not follow a change to its object until this is called,
  // so it is needed after replacing and again after restoring.
  syncBuiltinESMExports();
  try {
    await work();
  } catch (error) {
    // An error that comes before the cut is a real one and must not pass for the simulated
    // failure.
    if (left > 0) throw error;
  } finally {
    // Writing that still goes on in the background has to meet the dead disk too, so it is waited
    // for before the functions are put back.
    await settled();
    Object.assign(fs, { writeFileSync, ftruncateSync, renameSync, rmSync });
    Object.assign(promises, { open, rename, rm });
    syncBuiltinESMExports();
  }
  return left <= 0;
}

test("killed at whatever moment, or with a disk that fails for a while, it keeps all that was stored and goes on", async (t) => {
  t.after(() => mock.restoreAll());
  mock.method(console, "error", () => {});
  const long = "x".repeat(180_000);
  // The steps are kept as functions of a history, so that they can be run on another one and taken
  // up again from the middle.
  const steps: ((history: History) => unknown)[] = [];
  const add = (id: string, text?: string) => steps.push((history) => history.add(message(id, text)));
  const edit = (id: string, text: string) =>
    steps.push((history) => history.change(history.find({ from: "ali", id })!, { text }));
  // the log outgrows the file again and again, and an id comes again when its first message is gone
  for (const id of ["a", "b", "c"]) add(id, long);
  edit("a", "better");
  edit("c", "ب");
  for (const id of ["d", "e", "a", "f"]) add(id, long);
  // these come while the file is being written anew, the next one when that is done
  edit("a", "best");
  add("g");
  steps.push(settled);
  for (let n = 0; n < 4; n++) edit("f", `${n}${long}`);
  steps.push(settled);
  for (const id of ["h", "a"]) add(id);

  const calm = join(folder, "calm.json");
  const history = openHistory(calm, 3);
  // `states[n]` is what is held after n steps, beginning with nothing.
  const states: string[][] = [[]];
  for (const step of steps) {
    await step(history);
    states.push(held(history));
    await settled();
    assert.deepEqual(held(openHistory(calm, 3)), states.at(-1));
  }
  assert.deepEqual(states.at(-1), ["g ", "h ", "a "]);
  // The three messages left are empty, so a file larger than one long text shows that it was
  // written anew while such a text was still held.
  assert.ok(
    !fs.existsSync(`${calm}.log.old`) && fs.statSync(calm).size > long.length,
    "the log has gone into the file",
  );

  // It goes on until a run ends without reaching its cut, so no number of disk calls has to be
  // known here.
  for (let moment = 1, isCutOff = true; isCutOff; moment++) {
    for (const isKilled of [true, false]) {
      const file = join(folder, `${moment} ${isKilled}.json`);
      fs.writeFileSync(file, '{"kept":1}');
      let history = openHistory(file, 3);
      // It grows only after a step has ended well, so after a cut it points at the step that
      // failed.
      let done = 0;
      isCutOff = await isCutOffAt(moment, async () => {
        for (; done < steps.length; done++) await steps[done]!(history);
      });
      if (isKilled) {
        // and the next starts as well
        for (const early of [1, 2, 3, 4]) await isCutOffAt(early, () => openHistory(file, 3)).catch(() => {});
        history = openHistory(file, 3);
      }
      // the step that was cut off is there or not
      if (isKilled && isDeepStrictEqual(held(history), states[done + 1])) done++;
      else assert.deepEqual(held(history), states[done], `cut off at ${moment}`);
      for (const step of steps.slice(done)) await step(history);
      await settled();
      assert.deepEqual(held(openHistory(file, 3)), states.at(-1), `cut off at ${moment}, gone on`);
      await settled();
      // A field that the history does not know has to outlive all the rewriting of its file.
      assert.equal(JSON.parse(fs.readFileSync(file, "utf8")).kept, 1);
    }
  }
});
