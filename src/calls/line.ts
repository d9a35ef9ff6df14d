/** How a call reaches the server. Its words live as long as the call: nothing is stored or replayed. */
import { mayShowChats } from "@/core/appLock";
import { until } from "@/core/async/until";
import { isHeldForPin } from "@/core/changedPin";
import { EListners } from "@/core/channels";
import { subscribeTo } from "@/core/events";
import { callState } from "@/core/state/calls";
import { isSocketConnected, socketState } from "@/core/state/socket";
import { getAccurateTime } from "@/core/time/clock";
import type { CallLine } from "@/device";
import { createListeners } from "@/device/shared/listeners";
import { SocketDownError, socketService } from "@/transport";
import {
  callEventShape,
  callSignalShape,
  type IncomingControl,
  type IncomingSignal,
} from "@/wire/socket/calls";
import { checked } from "@/wire/socket/shapes";

/** Words that are older than this are dropped: the server, or the other phone, has ended the call by itself. */
const WORD_LIFE_MS = 30_000;
const SERVERS_WITHIN_MS = 4000;
/** A phone that was away for a moment is back on the line within seconds. */
const CONNECTS_WITHIN_MS = 10_000;

interface Word {
  event: string;
  data: object;
  saidAt: number;
}

/** Said and not acknowledged yet, oldest first. */
let unheard: Word[] = [];
/** How often a call was left. */
let hushes = 0;

const signals = createListeners<IncomingSignal>();
const controls = createListeners<IncomingControl>();

async function send(word: Word): Promise<void> {
  try {
    await socketService.askServer(word.event, word.data);
  } catch (error) {
    // The word goes again with the next connection. After any other failure it doesn't: the server
    // has had its chance.
    if (error instanceof SocketDownError) return;
  }
  unheard = unheard.filter((other) => other !== word);
}

function repeatUnheard(): void {
  const now = performance.now();
  unheard = unheard.filter(({ saidAt }) => now - saidAt < WORD_LIFE_MS);
  for (const word of unheard) void send(word);
}

/** Resolves after four seconds at the latest, with what there is. */
async function configuration(): Promise<RTCConfiguration> {
  await until(callState, ({ PC_CONFIG }) => PC_CONFIG !== null, SERVERS_WITHIN_MS);
  return callState.get().PC_CONFIG ?? {};
}

/** A person who opens the app to call, or to answer, is quicker than its connection. */
async function ask(event: string, data: object): Promise<unknown> {
  const hushesBefore = hushes;
  const wasOpen = mayShowChats();
  try {
    return await socketService.askServer(event, data);
  } catch (error) {
    const isUp = (state: string) => state === "connected";
    const mayRepeat =
      error instanceof SocketDownError && (await until(socketState, isUp, CONNECTS_WITHIN_MS));
    // A word for a call that is over, perhaps of another account, would have the server note a
    // missed call.
    if (!mayRepeat || hushes !== hushesBefore) throw error;
    // With the line came word of another PIN, and whoever called from the open chats may know only the former one.
    if (wasOpen && isHeldForPin()) throw error;
    return socketService.askServer(event, data);
  }
}

export const callLine: CallLine = {
  ask,
  tell(event, data) {
    const word = { event, data, saidAt: performance.now() };
    unheard.push(word);
    void send(word);
  },
  isUp: isSocketConnected,
  configuration,
  now: getAccurateTime,
  onSignal: signals.add,
  onControl: controls.add,
};

/**
 * To be called once in a run. An event that isn't a call's own word, such as a sign-out, doesn't
 * fit the shapes.
 */
export function openCallLine(): void {
  subscribeTo(EListners.call, (payload) => {
    const signal = checked(callSignalShape, payload);
    if (signal) signals.tell(signal);
  });
  subscribeTo(EListners.callListners, (payload) => {
    const control = checked(callEventShape, payload);
    if (control) controls.tell(control);
  });
  subscribeTo(EListners.socketConnectionSuccessListner, repeatUnheard);
}

/** Drops what a call that is over has left unsaid. */
export function hushCall(): void {
  unheard = [];
  hushes++;
}
