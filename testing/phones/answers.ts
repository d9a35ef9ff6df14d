/*
 * Holds back or drops one answer of the server on its way to one phone. The question itself goes
 * out at once, so the server has acted on it before the test decides. `fetch` and the socket's
 * `emit` are replaced for the whole process until the test finishes, and the phone is told from
 * others by the port of its `line`.
 */
import { Socket } from "socket.io-client";
import { onTestFinished } from "vitest";
import type { Messenger } from "./messenger";

export interface HeldAnswer {
  /** Resolves when the server has answered. */
  isGiven: Promise<void>;
  letThrough(): void;
  lose(): void;
}

/**
 * Keeps from one phone the next answer to a question: to a request, such as "GET users", or to a socket's
 * event, such as "reSyncFriends".
 */
export function holdAnswer({ line }: Pick<Messenger, "line">, question: string): HeldAnswer {
  let noteAnswer = () => {};
  const isGiven = new Promise<void>((resolve) => {
    noteAnswer = resolve;
  });
  let decide = (_arrives: boolean) => {};
  const arrives = new Promise<boolean>((resolve) => {
    decide = resolve;
  });
  let isAsked = false;
  // The first match claims the hold at once, so a repeat of the same question passes through
  // untouched.
  function isMeant(address: string, isIt: (path: string) => boolean): boolean {
    const { port, pathname } = new URL(address);
    if (isAsked || port !== String(line.port) || !isIt(pathname)) return false;
    isAsked = true;
    return true;
  }

  const { fetch } = globalThis;
  const [method, request] = question.split(" ");
  globalThis.fetch = async (input, init) => {
    const isHeld =
      (init?.method ?? "GET") === method &&
      isMeant(String(input), (path) => path.endsWith(`/${request}`));
    const answer = await fetch(input, init);
    if (!isHeld) return answer;
    noteAnswer();
    // Node's `fetch` rejects like this when the connection breaks, so the caller takes it for a
    // network failure.
    if (!(await arrives)) throw new TypeError("fetch failed");
    return answer;
  };

  const { emit } = Socket.prototype;
  Socket.prototype.emit = function send(this: Socket, event, ...given) {
    const reply = given.at(-1);
    const isHeld =
      event === question &&
      typeof reply === "function" &&
      isMeant(Reflect.get(this.io, "uri"), () => true);
    if (!isHeld) return emit.call(this, event, ...given);
    return emit.call(this, event, ...given.slice(0, -1), async (...answer: unknown[]) => {
      noteAnswer();
      if (await arrives) reply(...answer);
    });
  };

  onTestFinished(() => {
    // Frees whoever still waits for the answer; after `lose` it changes nothing, as a promise
    // settles once.
    decide(true);
    globalThis.fetch = fetch;
    Socket.prototype.emit = emit;
  });
  return { isGiven, letThrough: () => decide(true), lose: () => decide(false) };
}
