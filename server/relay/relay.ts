import type { AddressInfo } from "node:net";
import { WebSocket, WebSocketServer } from "ws";
import { FIELDS, text, WITHDRAWN } from "../../public/common/chat-content.ts";
import { isObject } from "../../public/common/json.ts";
import { settled } from "../data-file.ts";
import { Refusal, type Taken, take } from "../fields.ts";
import { isTangled } from "../nesting.ts";
import { newestFairly } from "../shares.ts";
import { FRAMES, MOST_KEPT } from "../takes.ts";
import { openTokens, type TokenClaims } from "../tokens.ts";
import { type Sender, storedMessage } from "./frames.ts";
import { openHistory, type Row } from "./history.ts";

export interface RelayChoice {
  /** 0 takes any free port. */
  port: number;
  /** The address that it listens on: every one of the machine, unless another is named. */
  address?: string;
  /** The key that the account server signs session tokens with. */
  key: string;
  /** The file in which the account server names the tokens that it has ended. */
  endedTokens?: string;
  /** The history file. */
  file: string;
  /** Largest incoming message, in bytes. */
  maxMessage: number;
  /** How many messages are kept. */
  historyLength: number;
}

export interface Relay {
  port: number;
  close(): Promise<void>;
}

export const ALL_INTERFACES = "0.0.0.0";
const MAX_FILE = 5_000_000;
const REPLAYED = 100;
/** The library closes a connection that sends more than its own limit; up to there the sender gets an answer. */
const ANSWERED_BYTES = 2 ** 20;
const PRESENCE_MS_EACH = 5;
/** A connection with more than this unread gets no further message for now. */
const FULL = 1_000_000;
/** With more than this it reads nothing at all, and would fill the memory. */
const CLOGGED = 8_000_000;

interface Registration extends Sender {
  socket: WebSocket;
  /** What the token said. */
  claims: TokenClaims;
  /** The number from which on the history is looked through for this connection. */
  next: number;
  /** Up to here it gets these alone, what it has sent itself among them. */
  replayedTo: number;
  replayed: ReadonlySet<Row>;
  /** A message waits until the connection has read the earlier ones. */
  waits: boolean;
}

/** Passes chat messages between signed-in people, keeps the latest, and tells everyone who is there. */
export async function startRelay(choice: RelayChoice): Promise<Relay> {
  const { port, address = ALL_INTERFACES, key, file, maxMessage, historyLength } = choice;
  if (!key.trim()) throw new Error("PELMARO_JWT_SECRET is empty: set it to the account server's signing key");
  const history = openHistory(file, historyLength);
  const tokens = openTokens(key, choice.endedTokens);
  const people = new Map<string, Registration>();
  const presence = presenceOf(people, (id) => personOf(id));
  /** Who is there under this id. One whose token has ended meanwhile is sent away. */
  const personOf = (id: string): Registration | undefined => {
    const person = people.get(id);
    if (!person || tokens.isGood(person.claims)) return person;
    people.delete(id);
    sendAway(person.socket);
    presence.changed();
    return undefined;
  };

  /** Hands over what the history holds for a connection, no faster than it reads. */
  const deliver = (person: Registration) => {
    const { id, socket } = person;
    while (!person.waits && socket.readyState === WebSocket.OPEN) {
      const found = history.next(id, person.next, (row) =>
        row.number < person.replayedTo ? person.replayed.has(row) : row.message.to === id,
      );
      person.next = found ? found.number + 1 : history.end;
      if (!found) return;
      person.waits = socket.bufferedAmount > FULL;
      socket.send(JSON.stringify(found.message), () => {
        if (!person.waits) return;
        person.waits = false;
        deliver(person);
      });
    }
  };

  const accept = (socket: WebSocket) => {
    /** Whom the latest hello has made of this connection; undefined again once a newer one has replaced it. */
    let identity = "";
    const registered = () => {
      const person = personOf(identity);
      return person?.socket === socket ? person : undefined;
    };
    const leave = () => {
      if (!registered()) return;
      people.delete(identity);
      presence.changed();
    };

    const handle = (bytes: Buffer) => {
      if (bytes.length > maxMessage) return refuse(socket, "message too large");
      if (isTangled(bytes)) return refuse(socket, "invalid message");
      let frame: unknown;
      try {
        frame = JSON.parse(bytes.toString());
      } catch {
        return refuse(socket, "invalid message");
      }
      if (!isObject(frame) || typeof frame.type !== "string") return;
      if (frame.type === "hello") return hello(take(FRAMES.hello, frame));
      const sender = registered();
      if (!sender) return refuse(socket, "hello first");
      if (frame.type === "ping") send(socket, { type: "pong" });
      else if (frame.type === "msg") pass(take(FRAMES.msg, frame), sender);
      else if (frame.type === "delete") withdraw(take(FRAMES.delete, frame), sender);
      else if (frame.type === "edit") edit(take(FRAMES.edit, frame), sender);
    };

    const hello = ({ token, userId, name, avatar }: Taken<typeof FRAMES.hello>) => {
      const claims = tokens.read(token);
      const id = text(claims?.sub);
      if (!claims || !id) return sendAway(socket);
      if (userId && userId !== id) return socket.close(1008, "identity mismatch");
      if (identity !== id) leave();
      const older = people.get(id);
      identity = id;
      const sender = { id, name: name || id, avatar };
      send(socket, { type: "welcome", userId: id });
      if (older?.socket === socket) Object.assign(older, sender, { claims });
      else {
        const replay = { next: 0, replayedTo: history.end, replayed: replayedTo(id) };
        const person = { ...sender, socket, claims, ...replay, waits: false };
        people.set(id, person);
        older?.socket.close(4000, "replaced");
        deliver(person);
      }
      presence.changed();
    };

    socket.on("message", (data) => {
      try {
        // the library's own default
        handle(data as Buffer);
      } catch (error) {
        if (error instanceof Refusal) return refuse(socket, "invalid message");
        console.error("A chat message could not be handled:", error);
        refuse(socket, "message not handled");
      }
    });
    socket.on("close", leave);
    // the close that follows does what is to be done
    socket.on("error", () => {});
  };

  /** The latest of whom it concerns; one who writes much leaves the others their place. */
  const replayedTo = (id: string): ReadonlySet<Row> =>
    new Set(newestFairly(history.of(id), REPLAYED, ({ message }) => message.from));

  const pass = (frame: Taken<typeof FRAMES.msg>, sender: Registration) => {
    const message = storedMessage(frame, sender);
    if (!message.to) return refuse(sender.socket, "recipient required");
    const { length } = message.fileData;
    const mayFollow = MOST_KEPT.relayedFiles - history.filesOf(sender.id);
    // the phone then sends the message without its file, and that another way
    if (length && length > Math.min(maxMessage, MAX_FILE, mayFollow)) {
      return refuse(sender.socket, "file payload too large");
    }
    // sent anew when its ack was lost
    if (history.find(message)) return send(sender.socket, { type: "ack", id: message.id });
    history.add(message);
    send(sender.socket, { type: "ack", id: message.id });
    const recipient = personOf(message.to);
    if (recipient) deliver(recipient);
  };

  /** One of the sender's own messages that the history holds; nobody changes another's. */
  const ownMessage = (id: string, sender: Registration) =>
    id ? history.find({ from: sender.id, id }) : undefined;

  const withdraw = (frame: Taken<typeof FRAMES.delete>, sender: Registration) => {
    const message = frame.to && ownMessage(frame.id, sender);
    if (!message) return;
    history.change(message, WITHDRAWN);
    send(personOf(frame.to)?.socket, { type: "delete", ...frame, from: sender.id });
  };

  const edit = (frame: Taken<typeof FRAMES.edit>, sender: Registration) => {
    const message = frame.to && ownMessage(frame.id, sender);
    if (!message || message.deletedForAll) return;
    history.change(message, { text: FIELDS.text.keep(frame.text), edited: true });
    send(personOf(frame.to)?.socket, { type: "edit", ...frame, from: sender.id });
  };

  const server = new WebSocketServer({
    host: address,
    port,
    maxPayload: maxMessage + ANSWERED_BYTES,
    // one frame of each connection in turn: whoever sends thousands at once holds up nobody else
    allowSynchronousEvents: false,
  });
  server.on("connection", accept);
  await new Promise<void>((resolve, reject) => {
    server.once("listening", resolve);
    server.once("error", reject);
  });
  return {
    port: (server.address() as AddressInfo).port,
    close: () =>
      new Promise((resolve) => {
        presence.stop();
        server.close(() => resolve(settled()));
        for (const socket of server.clients) {
          // frames whose turn has not come are not handled any more: the file may soon be another relay's
          socket.removeAllListeners("message");
          socket.terminate();
        }
      }),
  };
}

/**
 * The list grows with the people on it and goes to all of them. So the more there are, the longer the next one waits
 * for further changes; among a few it goes out at once.
 */
function presenceOf(
  people: ReadonlyMap<string, Registration>,
  personOf: (id: string) => Registration | undefined,
) {
  let waiting: NodeJS.Timeout | undefined;
  let changed = false;
  const tell = () => {
    changed = false;
    waiting = setTimeout(() => {
      waiting = undefined;
      if (changed) tell();
    }, people.size * PRESENCE_MS_EACH);
    const there = [...people.keys()].flatMap((id) => personOf(id) ?? []);
    const users = there.map(({ id, name }) => ({ id, name, online: true }));
    const frame = JSON.stringify({ type: "presence", users });
    for (const { socket } of there) send(socket, frame);
  };
  return {
    changed() {
      changed = true;
      if (!waiting) tell();
    },
    stop: () => clearTimeout(waiting),
  };
}

function sendAway(socket: WebSocket): void {
  refuse(socket, "unauthorized");
  socket.close(1008, "unauthorized");
}

const refuse = (socket: WebSocket, message: string) => send(socket, { type: "error", message });

/** A frame for a connection that is not open is dropped. */
function send(socket: WebSocket | undefined, frame: object | string): void {
  if (socket?.readyState !== WebSocket.OPEN) return;
  if (socket.bufferedAmount > CLOGGED) socket.terminate();
  else socket.send(typeof frame === "string" ? frame : JSON.stringify(frame));
}
