import { WebSocket } from "ws";
import { signToken } from "../../server/tokens.ts";

/** People on a relay, for its tests and its load program. */

export const KEY = "key of the tests";

export const tokenOf = (sub: unknown, exp: unknown = Date.now() / 1000 + 3600): string =>
  signToken({ sub, exp } as { exp: number }, KEY);

export type Frame = Record<string, any>;

export interface Connection {
  socket: WebSocket;
  /** Everything received so far. */
  frames: Frame[];
  send(frame: unknown): void;
  /** The first frame, received or still to come, that has these values; it is taken out. */
  take(values: Frame): Promise<Frame>;
  closed: Promise<{ code: number; reason: string }>;
}

export async function connect(port: number): Promise<Connection> {
  const socket = new WebSocket(`ws://127.0.0.1:${port}`);
  const frames: Frame[] = [];
  let arrived = () => {};
  socket.on("message", (data) => {
    frames.push(JSON.parse(data.toString()));
    arrived();
  });
  const closed = new Promise<{ code: number; reason: string }>((resolve) =>
    socket.on("close", (code, reason) => resolve({ code, reason: reason.toString() })),
  );
  await new Promise<void>((resolve, reject) => {
    socket.on("open", resolve);
    socket.on("error", reject);
  });
  return {
    socket,
    frames,
    closed,
    send: (frame) => socket.send(typeof frame === "string" ? frame : JSON.stringify(frame)),
    async take(values) {
      for (;;) {
        const at = frames.findIndex((frame) =>
          Object.entries(values).every(([name, value]) => frame[name] === value),
        );
        if (at >= 0) return frames.splice(at, 1)[0]!;
        await new Promise<void>((resolve) => (arrived = resolve));
      }
    },
  };
}

/** A connection that has said hello and been welcomed. */
export async function join(port: number, id: string, more: Frame = {}): Promise<Connection> {
  const connection = await connect(port);
  connection.send({ type: "hello", userId: id, name: `name of ${id}`, token: tokenOf(id), ...more });
  await connection.take({ type: "welcome", userId: id });
  return connection;
}
