import { createHmac } from "node:crypto";
import { setMaxListeners } from "node:events";
import { setTimeout as delay, setImmediate as nextRound } from "node:timers/promises";
import { isDeepStrictEqual } from "node:util";
import { generateRequestDetails, getVapidHeaders } from "web-push";
import { z } from "zod";
import { parseJson } from "@/wire/json";
import type { PushAddress, PushData } from "@/wire/push";
import { createCache } from "../cache";
import { describeFailure } from "../outside/postJson";
import { refuse } from "../refusal";
import { open, seal } from "../sealing";
import { createFairQueue } from "../security/fairQueue";
import type { Settings } from "../settings";
import type { Store } from "../store";
import type { DeviceRef } from "../store/devices";
import { createTally } from "../tally";
import { DAY, HOUR, MINUTE, SECOND } from "../time";
import { isAmong } from "./hosts";
import type { PushKeys } from "./keys";
import { createPace } from "./pace";

/** Requests to one push service at a time. A slow service holds up no other. */
const LANES = 50;
const PATIENCE = 10 * SECOND;
/** In each round of the loop. One message in a group may have hundreds of pushes, and everybody waits while they are made. */
const MADE_AT_ONCE = 8;
/** After each try that has failed. */
const PAUSES = [5 * SECOND, MINUTE];
/** For a service that is down for longer. Only letters that can say whether they still hold are tried so late. */
const LATER_PAUSES = [10 * MINUTE, HOUR];
/** A phone may be off for weeks. Some push services keep nothing for longer. */
const LONGEST_LIFE = 28 * DAY;
const LONGEST_TOPIC = 32;
/** The newest of a topic speaks for those before it, but may be taken back while they still stand. */
export const MOST_UNTOLD = 5;
/** While a service is down, each line waits for an hour. Past that many, an account has no more than a few of each network. */
const MOST_LINES = 20_000;
const FEW_LINES = 50;
/** A phone may name any host below a known one. */
const MOST_QUEUES = 100;
const COMPLAINS_EVERY = MINUTE;
/** How long a service that wants nothing more for a phone is left alone. It may say for how long. */
const REFUSAL = { shortest: 10 * SECOND, usual: MINUTE, longest: HOUR };
/** Of the same letter. */
const MOST_REFUSALS = 60;

const addressShape = z.object({
  endpoint: z.string().max(2000),
  keys: z.object({ p256dh: z.string().max(100), auth: z.string().max(50) }),
});

export interface Letter {
  /** Until this letter has arrived, the phone's next one with the same topic replaces it. */
  topic: string;
  data: PushData;
  /** Where whoever has caused it takes his turns. Nobody's pushes wait behind all that others cause in large groups. */
  network?: string;
  /** Those of one share keep apart (`pace.ts`), be it a chat or all strangers. Without one, a letter never waits, as a call. */
  share?: string;
  /** How long it is worth delivering. */
  life?: number;
  /** False once there is nothing left to tell. */
  isWaiting?(): boolean;
}

/** Something that a phone is to hear, in whichever way. */
export interface News {
  topic: string;
  /** Whether the news still holds, and hasn't reached the phone over its socket. */
  isWaiting(): boolean;
  /** Called as the push leaves. Null where the person doesn't want to be told. */
  compose(): Letter | null;
  /** Called once the event is stored. False if the phone has been told of it before. */
  isFirstWord?(): boolean;
}

/** The JSON of a browser's subscription. */
const readAddress = (token: string) => addressShape.safeParse(parseJson(token)).data;

interface Sent extends Letter {
  phone: DeviceRef;
  /** Under which it waits: the networks of those who cause pushes take turns, and the accounts that get them in each. */
  path: string[];
  /** Its address. Open, hundreds of thousands would fill the memory while a service is down. */
  sealed: string;
  until: number;
  /** How often it came to nothing. */
  tries: { failed: number; refused: number };
}

/** What goes to one phone under one topic, one after the other. */
interface Line {
  phone: DeviceRef;
  topic: string;
  /** What has yet to arrive, newest first. */
  letters: readonly Sent[];
  /** Ends the rest after a failure. */
  wake(): void;
}

type Outcome = "done" | "failed" | "refused";

/** Until the same news is tried once more. Nothing after the last try. */
function pauseAfter(outcome: Outcome, { share, isWaiting, tries }: Sent): number | undefined {
  // After a refusal it waits for its turn, and no longer.
  if (outcome === "refused" && share) return ++tries.refused < MOST_REFUSALS ? 0 : undefined;
  const pauses = isWaiting ? [...PAUSES, ...LATER_PAUSES] : PAUSES;
  return pauses[tries.failed++];
}

type Parts = { settings: Settings; store: Store; publicUrl(): string };

const isGone = (status: number) => status === 404 || status === 410;
const isPassing = (status: number) => status >= 500;

/** In milliseconds; 0 if the service has only failed. It names seconds, or a moment. */
function refusalOf({ status, headers }: Response): number {
  const text = headers.get("Retry-After") ?? "";
  const told = Number(text) * SECOND || Date.parse(text) - Date.now();
  if (status !== 429 && !(status === 503 && told > 0)) return 0;
  return Math.min(REFUSAL.longest, Math.max(REFUSAL.shortest, told || REFUSAL.usual));
}

const nameOf = ({ account, udid }: DeviceRef) => `${account} ${udid}`;

/** Brings word to phones that aren't connected, by way of their browsers' push services. */
export function createPushService({ settings, store, publicUrl }: Parts, keys: PushKeys) {
  const { log, pushHosts } = settings;
  const stopping = new AbortController();
  setMaxListeners(0, stopping.signal);
  const queues = createCache<ReturnType<typeof createFairQueue>>(MOST_QUEUES);
  const making = createFairQueue(MADE_AT_ONCE);
  /** By push service. To sign takes longer than all else of a push. */
  const signatures = createCache<{ Authorization: string }>(MOST_QUEUES, { ttl: HOUR });
  const pace = createPace();
  /** By phone and topic. */
  const lines = new Map<string, Map<string, Line>>();
  const linesOf = createTally();
  let lineCount = 0;
  let quietUntil = 0;

  function complain(endpoint: string, reason: string): void {
    if (Date.now() < quietUntil) return;
    quietUntil = Date.now() + COMPLAINS_EVERY;
    // The rest of the address is a secret between the phone and us.
    log(`The push service ${new URL(endpoint).host} failed: ${reason}`);
  }

  function queueTo(address: PushAddress | null) {
    const host = address ? new URL(address.endpoint).host : "";
    const queue = queues.get(host) ?? createFairQueue(LANES);
    queues.set(host, queue);
    return queue;
  }

  function signatureFor({ origin }: URL): { Authorization: string } {
    const known = signatures.get(origin);
    if (known) return known;
    const subject = `mailto:postmaster@${new URL(publicUrl()).hostname}`;
    const { publicKey, privateKey } = keys;
    const signature = getVapidHeaders(origin, subject, publicKey, privateKey, "aes128gcm");
    signatures.set(origin, signature);
    return signature;
  }

  /** Throws when the address holds no valid keys. */
  function requestFor(
    { endpoint, keys: phoneKeys }: PushAddress,
    text: string,
    letter: Pick<Letter, "topic" | "life">,
  ) {
    return generateRequestDetails({ endpoint, keys: phoneKeys }, text, {
      headers: signatureFor(new URL(endpoint)),
      TTL: Math.floor((letter.life ?? LONGEST_LIFE) / SECOND),
      urgency: "high",
      // From the topic, the service learns only that two letters for a phone belong together.
      topic: createHmac("sha256", keys.seal)
        .update(`${endpoint} ${letter.topic}`)
        .digest("base64url")
        .slice(0, LONGEST_TOPIC),
    });
  }

  /**
   * The push service may be down for so long that the person has signed out on the phone, or somebody else has signed in.
   */
  const isDue = ({ phone, until, isWaiting }: Sent) =>
    Date.now() <= until &&
    (!isWaiting || (store.pushAddresses.find(phone) !== null && isWaiting()));

  /** The first that is due. Null when none is, or its phone's push service isn't one of ours any more. */
  function make(letters: readonly Sent[]) {
    const letter = letters.find(isDue);
    const address = letter && addressIn(letter.sealed);
    return address && { ...letter, ...requestFor(address, JSON.stringify(letter.data), letter) };
  }

  type Push = NonNullable<ReturnType<typeof make>>;

  async function post(push: Push): Promise<Outcome> {
    const { phone, sealed, endpoint, method, headers, body } = push;
    const signal = AbortSignal.any([stopping.signal, AbortSignal.timeout(PATIENCE)]);
    const response = await fetch(endpoint, { method, headers, body, redirect: "error", signal });
    await response.body?.cancel();
    if (response.ok || stopping.signal.aborted) return "done";
    if (isGone(response.status)) {
      store.pushAddresses.remove(phone, sealed);
      return "done";
    }
    complain(endpoint, `HTTP ${response.status}`);
    const refusal = refusalOf(response);
    if (refusal === 0) return isPassing(response.status) ? "failed" : "done";
    pace.noteRefusal(nameOf(phone), refusal);
    return "refused";
  }

  async function attempt(letters: readonly Sent[], path: string[]): Promise<Outcome> {
    const push = await making.run(path, async () => {
      await nextRound();
      return make(letters);
    });
    if (!push) return "done";
    try {
      return await post(push);
    } catch (error) {
      if (stopping.signal.aborted) return "done";
      complain(push.endpoint, describeFailure(error));
      return "failed";
    }
  }

  async function rest(line: Line, pause: number): Promise<void> {
    const woken = new Promise<void>((wake) => {
      line.wake = wake;
    });
    await Promise.race([delay(pause, undefined, { ref: false, signal: stopping.signal }), woken]);
  }

  /** False if others speak for it. */
  async function turnFor({ phone, topic, share, path: [network] }: Sent): Promise<boolean> {
    if (!share) return true;
    const from = [share, `${share} ${network}`, `${share} ${network} ${topic}`];
    return pace.turnFor(nameOf(phone), from);
  }

  /**
   * Sends a line's letters one after the other, so the end of a call never overtakes its beginning. Gives up after the last
   * try, unless there is something newer to say.
   */
  async function serve(line: Line): Promise<void> {
    for (let [next] = line.letters; next; [next] = line.letters) {
      if (!(await turnFor(next))) return;
      const { letters } = line;
      const [newest] = letters;
      if (!newest) return;
      const { sealed, path } = newest;
      const queue = queueTo(addressIn(sealed));
      const outcome = await queue.run(path, () => attempt(letters, path));
      if (outcome === "done") {
        line.letters = line.letters.filter((letter) => !letters.includes(letter));
      } else if (line.letters[0] === newest) {
        const pause = pauseAfter(outcome, newest);
        if (pause === undefined) return;
        await rest(line, pause);
      }
    }
  }

  async function begin(line: Line, owner: string): Promise<void> {
    const name = nameOf(line.phone);
    const own = lines.get(name) ?? new Map<string, Line>();
    lines.set(name, own.set(line.topic, line));
    linesOf.add(owner, 1);
    lineCount += 1;
    try {
      await serve(line);
    } catch (error) {
      if (!stopping.signal.aborted) settings.reportFault("Sending a push", error);
    } finally {
      own.delete(line.topic);
      if (own.size === 0) lines.delete(name);
      linesOf.add(owner, -1);
      lineCount -= 1;
    }
  }

  function addressIn(sealed: string): PushAddress | null {
    const text = open(keys.seal, Buffer.from(sealed, "base64"));
    const address = addressShape.safeParse(text && parseJson(text)).data;
    return address && isAmong(pushHosts, address.endpoint) ? address : null;
  }

  return {
    /** What a browser must be given to subscribe with. */
    publicKey: keys.publicKey,

    isRegistered(phone: DeviceRef, token: string): boolean {
      const sealed = store.pushAddresses.find(phone);
      return sealed !== null && isDeepStrictEqual(addressIn(sealed), readAddress(token));
    },

    register(phone: DeviceRef, token: string): void {
      const address = readAddress(token);
      if (!address || !isAmong(pushHosts, address.endpoint)) refuse("push_not_possible");
      try {
        requestFor(address, "{}", { topic: "" });
      } catch {
        refuse("push_not_possible");
      }
      store.pushAddresses.set(phone, seal(keys.seal, JSON.stringify(address)));
    },

    /** Returns at once, whatever the service does. */
    send(phone: DeviceRef, letter: Letter): void {
      const sealed = store.pushAddresses.find(phone);
      if (!sealed) return;
      const { account, udid } = phone;
      const { topic } = letter;
      const until = letter.life ? Date.now() + letter.life : Infinity;
      const path = [letter.network ?? "", account];
      const tries = { failed: 0, refused: 0 };
      const next = { ...letter, phone: { account, udid }, path, sealed, until, tries };
      const busy = lines.get(nameOf(phone))?.get(topic);
      if (busy) {
        busy.letters = [next, ...busy.letters].slice(0, MOST_UNTOLD);
        busy.wake();
        return;
      }
      const owner = path.join(" ");
      if (lineCount >= MOST_LINES && linesOf.of(owner) >= FEW_LINES) return;
      void begin({ phone: next.phone, topic, letters: [next], wake() {} }, owner);
    },

    /**
     * For a phone that is here, and hears over its own line from now on. Gives what it has yet to be told of, newest first.
     * What never waits goes on: the end of a call still has to follow its ringing.
     */
    takeBack(phone: DeviceRef): Letter[] {
      const all = [...(lines.get(nameOf(phone))?.values() ?? [])];
      const own = all.filter(({ letters }) => letters[0]?.share);
      const letters = own.flatMap((line) => line.letters);
      for (const line of own) {
        line.letters = [];
        line.wake();
      }
      pace.endWaits(nameOf(phone));
      return letters;
    },

    /** What is still on its way, and to which phones. */
    untold: (): Pick<Line, "phone" | "topic">[] =>
      [...lines.values()].flatMap((own) => [...own.values()]),

    stop: () => stopping.abort(),
  };
}

export type PushService = ReturnType<typeof createPushService>;
