/** What both devices of a link need: a way to signal, the channel, and an end to every wait. */
import * as z from "zod/mini";
import { EListners } from "@/core/channels";
import type { LinkFailure } from "@/core/channels/app";
import { logFailure } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { type DeviceLink, device, type LinkIdentity } from "@/device";
import { openSyncSocket, type SyncSocket } from "@/transport/syncSocket";
import { ExpectedError } from "@/wire/expected";
import type { IceCandidate } from "@/wire/socket/calls";
import { LINKING_TOKEN } from "@/wire/socket/linking";
import { isAccepted } from "@/wire/socket/replies";
import { checked } from "@/wire/socket/shapes";

/** A link that hears nothing for so long has failed. */
const SILENCE_MS = 30_000;
/**
 * The same with an open channel, which tells by itself when it breaks: either device may be busy
 * reading or storing.
 */
export const WORKING_MS = 120_000;

const tokenShape = z.object({ token: z.object({ iceServers: z.array(z.any()) }) });
const signalShape = z.looseObject({ from: z.string() });
const candidateShape = z.object({
  candidate: z.object({
    candidate: z.string(),
    sdpMid: z.nullish(z.string()),
    sdpMLineIndex: z.nullish(z.number()),
    usernameFragment: z.nullish(z.string()),
  }),
});

export class LinkError extends ExpectedError {
  override readonly name = "LinkError";
  readonly reason: LinkFailure;
  constructor(reason: LinkFailure, message: string = reason) {
    super(message);
    this.reason = reason;
  }
}

export type Signal = z.output<typeof signalShape>;

interface Role {
  onConnect(ownId: string): unknown;
  /** Hears the peer's signals, or anybody's while there is no peer. */
  onSignal(eventName: string, signal: Signal): unknown;
  onOpen(): unknown;
  onText(text: string): unknown;
  /** Called once, however the pairing ends, to undo what it has left behind. */
  onEnd?(): void;
  /** The server let go of the socket before there was a peer. */
  onIdleDrop?(): void;
}

export interface Pairing {
  readonly hasEnded: boolean;
  /** The other device's socket. */
  peerId: string;
  link: DeviceLink | undefined;
  /** Resolves once the server has named the relay, without which nothing connects, or the pairing has ended. */
  readonly relayed: Promise<void>;
  /** Rejects when the server refuses the signal. */
  tell(eventName: string, payload: object): Promise<void>;
  connect(options: { opensChannel: boolean; identity?: LinkIdentity }): DeviceLink;
  /** To be called at each sign of life of the other device, which has `withinMs` for the next. */
  heard(withinMs?: number): void;
  /** From now on this device has all it needs, and the end of the line is no failure. */
  letGo(): void;
  /** Ends the pairing and has the screen say why. Does nothing after its end. */
  fail(error: unknown): void;
  end(): void;
}

/**
 * Candidates of these two kinds lead to no other network, and would name the device's own
 * addresses.
 */
const isUseful = ({ candidate }: IceCandidate) =>
  !candidate.includes("typ host") && !candidate.includes(".local");

let current: Pairing | undefined;

/** One pairing runs at a time: a new one ends the last. */
export function beginPairing(role: Role): Pairing {
  current?.end();
  let configuration: RTCConfiguration = {};
  let socket: SyncSocket | undefined;
  let silence: ReturnType<typeof setTimeout> | undefined;
  /**
   * Nothing keeps the device awake before there is another one: a code may wait for its reader
   * until the battery is flat.
   */
  let letSleep: (() => void) | undefined;
  let hasEnded = false;
  let noteRelay = () => {};
  const relayed = new Promise<void>((resolve) => {
    noteRelay = resolve;
  });
  let lose = (reason: string) => pairing.fail(new LinkError("sync_failed", reason));

  /** A step that fails ends the pairing. */
  async function run(step: () => unknown): Promise<void> {
    try {
      if (!hasEnded) await step();
    } catch (error) {
      pairing.fail(error);
    }
  }

  function receive(eventName: string, payload: unknown): unknown {
    if (eventName === LINKING_TOKEN) {
      const { iceServers = [] } = checked(tokenShape, payload)?.token ?? {};
      configuration = { iceServers, iceTransportPolicy: "relay" };
      return noteRelay();
    }
    const signal = checked(signalShape, payload);
    if (!signal || (pairing.peerId && signal.from !== pairing.peerId)) return;
    if (eventName !== "candidate") return role.onSignal(eventName, signal);
    const { candidate } = checked(candidateShape, signal) ?? {};
    if (candidate && isUseful(candidate)) pairing.link?.addCandidate(candidate);
  }

  const pairing: Pairing = {
    get hasEnded() {
      return hasEnded;
    },
    peerId: "",
    link: undefined,
    relayed,

    async tell(eventName, payload) {
      const reply = await socket?.ask(eventName, { ...payload, to: pairing.peerId });
      if (!isAccepted(reply)) throw new LinkError("sync_failed", `${eventName} was refused`);
    },

    connect(options) {
      const onCandidate = (candidate: IceCandidate) => {
        if (isUseful(candidate)) void run(() => pairing.tell("candidate", { candidate }));
      };
      const link = device.deviceLinks.connect(configuration, options, {
        onCandidate,
        onOpen: () => void run(role.onOpen),
        onText: (text) => void run(() => role.onText(text)),
        onLost: (reason) => lose(reason),
      });
      pairing.link = link;
      return link;
    },

    heard(withinMs = SILENCE_MS) {
      clearTimeout(silence);
      if (hasEnded) return;
      letSleep ??= device.deviceLinks.keepAwake();
      const fail = () => pairing.fail(new LinkError("sync_failed", "The other device is silent"));
      silence = setTimeout(fail, withinMs);
    },
    letGo() {
      clearTimeout(silence);
      lose = () => {};
    },

    fail(error) {
      if (hasEnded) return;
      logFailure("Linking a device", error);
      pairing.end();
      const reason = error instanceof LinkError ? error.reason : "sync_failed";
      emitLocalEvent(EListners.syncFailed, { reason });
    },

    end() {
      if (hasEnded) return;
      hasEnded = true;
      noteRelay();
      if (current === pairing) current = undefined;
      clearTimeout(silence);
      socket?.close();
      pairing.link?.close();
      letSleep?.();
      role.onEnd?.();
    },
  };
  current = pairing;

  void run(async () => {
    const opened = await openSyncSocket({
      onConnect: (id) => void run(() => role.onConnect(id)),
      onEvent: (eventName, payload) => void run(() => receive(eventName, payload)),
      onDrop: (reason) => {
        if (!pairing.peerId && role.onIdleDrop) {
          pairing.end();
          role.onIdleDrop();
        }
        // An open channel needs the server's line no more.
        if (!pairing.link?.isOpen()) lose(reason);
      },
    });
    if (hasEnded) opened.close();
    else socket = opened;
  });
  return pairing;
}
