/*
 * Measures the chat relay from outside, as a child process that is spoken to over sockets.
 * `measure` has a crowd send messages at a steady pace and counts delays, losses and doubles;
 * `measureFlood` times two chatting users while a third sends a thousand frames at once. Both get
 * their relay from `startProcess` and in the end kill it and delete its files. The runs must
 * follow one another, because they share one file name.
 */
import { spawn } from "node:child_process";
import { rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join as path } from "node:path";
import { setTimeout } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { type Connection, join, KEY, tokenOf } from "../test/social/relay-people.ts";

const PEOPLE = 1000;
const A_SECOND = 200;
const SECONDS = 20;
/**
 * At 200 messages a second about 10 fall due in each tick.
 */
const TICK_MS = 50;

/** `npm run bench -- relay`: the relay in a process of its own, under a crowd that chats, with a short and a long history. */
export async function benchRelay(): Promise<void> {
  console.log(`${PEOPLE} people, ${A_SECOND} messages a second for ${SECONDS} seconds`);
  const heads = ["history", "lost", "doubled", "median ms", "99 % ms", "slowest ms"];
  console.log(heads.map((head) => head.padStart(12)).join(""));
  for (const historyLength of [1000, 100_000]) await measure(historyLength);
  await benchFloods();
}

async function benchFloods(): Promise<void> {
  console.log(
    `\n${FLOOD} frames at once from one person, beside ${KEPT_BYTES / 1e6} MB of messages, while two others chat`,
  );
  console.log(["", "flood ms", "median ms", "slowest ms"].map((head) => head.padStart(12)).join(""));
  for (const [name, frame] of Object.entries(FLOODS)) await measureFlood(name, frame);
}

const FLOOD = 1000;
const KEPT_BYTES = 1_900_000;
/**
 * Edits and withdrawals name the message "own", which `measureFlood` sends from the same person
 * before the flood begins.
 */
const FLOODS: Record<string, (n: number) => object | string> = {
  edits: (n) => ({ type: "edit", id: "own", to: "nobody", text: n }),
  "same edit": () => ({ type: "edit", id: "own", to: "nobody", text: "x" }),
  withdrawals: () => ({ type: "delete", id: "own", to: "nobody" }),
  "long edits": (n) => ({ type: "edit", id: "own", to: "nobody", text: `${n}${"x".repeat(20_000)}` }),
  messages: (n) => ({ type: "msg", id: `flood ${n}`, to: "nobody", text: "x" }),
  "two users": (n) => ({ type: "hello", token: tokenOf(`foe ${n % 2}`) }),
  // The bracket is never closed, so a JSON parser can refuse the text only after reading its
  // 60,001 characters.
  nonsense: () => `[${"0,".repeat(30_000)}`,
};

/** How long the others' messages take while the relay works through the flood. */
async function measureFlood(name: string, frame: (n: number) => object | string): Promise<void> {
  const file = path(tmpdir(), `bench-relay-${process.pid}.json`);
  const { relay, port } = await startProcess(file, 1000);
  try {
    const [ali, sara, foe] = [await join(port, "ali"), await join(port, "sara"), await join(port, "foe 0")];
    const text = "x".repeat(20_000);
    // 1,900,000 / 20,000 makes 95 messages, each acknowledged before the next is sent.
    for (let n = 0; n < KEPT_BYTES / text.length; n++) {
      ali.send({ type: "msg", id: `old ${n}`, to: "nobody", text });
      await ali.take({ type: "ack" });
    }
    foe.send({ type: "msg", id: "own", to: "nobody", text: "own" });
    await foe.take({ type: "ack" });

    const start = performance.now();
    for (let n = 0; n < FLOOD; n++) foe.send(frame(n));
    // The flood of "two users" ends as "foe 1" (999 % 2), so this greets as the first user again.
    // The ping goes last on the same socket, and its pong is taken as the end of the flood.
    foe.send({ type: "hello", token: tokenOf("foe 0") });
    foe.send({ type: "ping" });
    let took = 0;
    const over = foe.take({ type: "pong" }).then(() => {
      took = performance.now() - start;
    });
    const delays: number[] = [];
    // `took` is set by the pong while this loop waits. It is still 0 at the first pass, so at
    // least one delay is measured and the figures below have a value.
    for (let n = 0; !took; n++) {
      const sent = performance.now();
      ali.send({ type: "msg", id: `message ${n}`, to: "sara", text: "x" });
      await sara.take({ id: `message ${n}` });
      delays.push(performance.now() - sent);
      await setTimeout(1);
    }
    await over;
    delays.sort((a, b) => a - b);
    const figures = [took, delays[delays.length >> 1]!, delays.at(-1)!].map((ms) => ms.toFixed(1));
    console.log([name, ...figures].map((figure) => figure.padStart(12)).join(""));
    for (const { socket } of [ali, sara, foe]) socket.terminate();
  } finally {
    relay.kill();
    for (const path of [file, `${file}.log`, `${file}.log.old`]) rmSync(path, { force: true });
  }
}

async function measure(historyLength: number): Promise<void> {
  const file = path(tmpdir(), `bench-relay-${process.pid}.json`);
  const { relay, port } = await startProcess(file, historyLength);
  try {
    const people: Connection[] = [];
    for (let n = 0; n < PEOPLE; n++) people.push(await join(port, `person ${n}`));
    // a history that is full, or as good as: every further message finds it at its length
    const [first] = people;
    for (let n = 0; n < historyLength; n++) {
      first!.send({ type: "msg", id: `old ${n}`, to: "nobody", text: "متن یک پیام معمولی" });
      // Waiting after every thousand keeps the unanswered messages few. Both history lengths are
      // multiples of 1000, so the very last message is waited for too.
      if (n % 1000 === 999) await first!.take({ type: "ack", id: `old ${n}` });
    }
    // everybody has heard that everybody is there
    while ((await people.at(-1)!.take({ type: "presence" })).users.length < PEOPLE);

    const sent = new Map<string, number>();
    const arrivals = new Map<string, number>();
    const delays: number[] = [];
    const acks = new Set<string>();
    for (const { socket } of people) {
      // Takes off whatever listened before, so that from here on the frames reach only this
      // counting.
      socket.removeAllListeners("message");
      socket.on("message", (data) => {
        const frame = JSON.parse(data.toString());
        if (frame.type === "ack") acks.add(frame.id);
        if (frame.type !== "msg") return;
        arrivals.set(frame.id, (arrivals.get(frame.id) ?? 0) + 1);
        delays.push(performance.now() - sent.get(frame.id)!);
      });
    }
    const start = performance.now();
    // The header does not advance `n`; the inner loop does.
    for (let n = 0; n < A_SECOND * SECONDS; ) {
      // What should have been sent by now, reckoned from the start and not from the last tick, so
      // a late tick catches up: after 70 ms 14 messages are due.
      const due = ((performance.now() - start) / 1000) * A_SECOND;
      for (; n < due && n < A_SECOND * SECONDS; n++) {
        const id = `message ${n}`;
        // Noted before sending, because the receiver's handler looks it up for the delay.
        sent.set(id, performance.now());
        // Spreads the receivers: message 0 goes to person 1, message 1 to person 8. Nobody writes
        // to himself, since 6n + 1 is odd and thus no multiple of 1000.
        const to = `person ${(n * 7 + 1) % PEOPLE}`;
        people[n % PEOPLE]!.send({ type: "msg", id, to, text: `پیام ${n}` });
      }
      await setTimeout(TICK_MS);
    }
    // Gives late acknowledgements up to 100 ticks of 50 ms, about 5 seconds.
    for (let wait = 0; wait < 100 && acks.size < sent.size; wait++) await setTimeout(TICK_MS);

    // A message counts as lost if it did not arrive or if its sender got no acknowledgement.
    const lost = [...sent.keys()].filter((id) => !arrivals.has(id) || !acks.has(id)).length;
    const doubled = [...arrivals.values()].filter((times) => times > 1).length;
    delays.sort((a, b) => a - b);
    // The smallest delay that covers the share: of 4000 delays, 0.5 gives index 1999 and 1 the
    // last. With no delays it prints NaN instead of throwing.
    const at = (share: number) => (delays[Math.ceil(delays.length * share) - 1] ?? Number.NaN).toFixed(1);
    const figures = [historyLength, lost, doubled, at(0.5), at(0.99), at(1)];
    console.log(figures.map((figure) => String(figure).padStart(12)).join(""));
    // The bench goes on with its other runs, but the process ends as failed.
    if (lost || doubled) process.exitCode = 1;
    for (const { socket } of people) socket.terminate();
  } finally {
    relay.kill();
    for (const path of [file, `${file}.log`, `${file}.log.old`]) rmSync(path, { force: true });
  }
}

/**
 * Port 0 lets the system choose, so the real port has to be read from what the relay prints.
 */
async function startProcess(file: string, historyLength: number) {
  const relay = spawn(
    process.execPath,
    ["--import", "tsx", fileURLToPath(new URL("../server/chat-server.ts", import.meta.url))],
    {
      env: {
        ...process.env,
        CHAT_PORT: "0",
        CHAT_HISTORY: String(historyLength),
        PELMARO_CHAT_DATA: file,
        PELMARO_JWT_SECRET: KEY,
      },
      stdio: ["ignore", "pipe", "inherit"],
    },
  );
  // Whichever comes first decides: the first output, or an exit that fails the start instead of
  // leaving it waiting. An exit after that changes nothing.
  const line = await new Promise<string>((resolve, reject) => {
    relay.stdout.once("data", (data) => resolve(String(data)));
    relay.once("exit", () => reject(new Error("the relay did not start")));
  });
  // Takes the digits after the last colon at the end of the text, so ":41234" and a line break
  // give 41234.
  return { relay, port: Number(/:(\d+)\s*$/.exec(line)![1]) };
}
