/*
 * Drives the app through scripted locks, calls and alerts, and checks before each drawn frame
 * whether a secret text is in the page while something should hide it. begin must run first, since
 * it stores the setup and starts the checking. Then take runs one step at a time, together with
 * the debts that hold from then on, and leaksSeen and wasSecretSeen give the result.
 */
import { apiService } from "@/api";
import { beginCall, endCall, forgetEndedCall, runningCall, updateCall } from "@/calls/lifecycle";
import { requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { corvelService } from "@/core/corvel";
import { prefs } from "@/core/prefs";
import { isSocketConnected } from "@/core/state/socket";
import { typed } from "@/core/typed";
import { dbService } from "@/db";
import { device } from "@/device";
import { controlPorts } from "@/messaging/control/ports";
import { handlePinCallback } from "@/services/lock/entries";
import { createChatID } from "@/wire/chatId";
import { createHash } from "@/wire/digest";

export interface Setup {
  pin: string;
  decoyPin: string;
  hasGate: boolean;
  friend: string;
  secret: string;
}

let setup: Setup;
/**
 * What the secret must stay hidden for at the moment; while this is empty, seeing it is expected.
 */
let owed: readonly string[] = [];
const done: string[] = [];
/**
 * A set, since the same leak is found again on every frame that it lasts.
 */
const leaks = new Set<string>();
let isSecretSeen = false;
let answerPrompt = (_: { status: "ok" | "error" }) => {};

/** Looks at each picture that the browser is about to draw. */
function film(): void {
  // The match is against serialised HTML, so the secret must hold no character that gets escaped
  // there, such as an ampersand.
  if (document.documentElement.outerHTML.includes(setup.secret)) {
    isSecretSeen ||= owed.length === 0;
    if (owed.length > 0) leaks.add(`${owed} owed after ${done.slice(-10).join(", ")}`);
  }
  requestAnimationFrame(film);
}

export async function begin(given: Setup): Promise<void> {
  setup = given;
  device.biometrics.isSupported = async () => ({ available: true });
  device.biometrics.authenticateBiometric = () =>
    new Promise((resolve) => {
      // Keeps the prompt open until touch or touchWrongly settles it; a newer prompt takes the
      // place of the older one's resolver.
      answerPrompt = resolve;
    });
  prefs.isBiometricEnabledForUnlock.set(setup.hasGate);
  const decoyPin = await createHash(setup.decoyPin);
  await apiService.updateDecoyPin(await createHash(setup.pin), decoyPin);
  await apiService.updateUser({ IsEnticeKey: true, stealthWipeout: true });
  await corvelService.set({ isDecoyPinEnabled: true, decoyPin, stealthWipeout: true });
  film();
}

function call(isAudio: boolean, incomingId?: string): void {
  const person = { userNumber: "999999999", userName: "Zed", imageUrl: "" };
  beginCall({ person, path: "script", isAudio, ...(incomingId && { incomingId }) });
}

const STEPS = {
  async openChat() {
    const friend = await dbService.getFriendByNumber(setup.friend);
    const chatId = createChatID(requireCurrentUser(), setup.friend);
    if (friend) await controlPorts.openQuickChat(chatId, friend);
  },
  ask: () => void alertService.ask({ message: `Erase all messages with ${setup.secret}?` }),
  enterPin: () => void handlePinCallback(typed(setup.pin)),
  enterPinForHours: () => void handlePinCallback(typed(setup.pin), true),
  enterDecoy: () => void handlePinCallback(typed(setup.decoyPin)),
  touch: () => answerPrompt({ status: "ok" }),
  touchWrongly: () => answerPrompt({ status: "error" }),
  ring: () => call(true, "7"),
  ringWithPicture: () => call(false, "7"),
  dial: () => call(true),
  accept: () => void updateCall(runningCall()?.key ?? 0, { phase: "connecting" }),
  endCall() {
    endCall(runningCall()?.key ?? 0, "finished");
    forgetEndedCall();
  },
  leave: () => setHidden(true),
  comeBack: () => setHidden(false),
  // These two do nothing in the page, yet take still records their names and debts.
  loseLine() {},
  findLine() {},
};

export type Step = keyof typeof STEPS;

function setHidden(hidden: boolean): void {
  const state = { hidden, visibilityState: hidden ? "hidden" : "visible" };
  for (const [name, value] of Object.entries(state)) {
    // An own property on document hides the browser's getter, and it must be configurable so that
    // the next step can define it again.
    Object.defineProperty(document, name, { value, configurable: true });
  }
  document.dispatchEvent(new Event("visibilitychange"));
}

/** From the next picture on, nothing may be seen while one of `debts` is left. */
export function take(step: Step, debts: readonly string[]): void {
  done.push(step);
  // Set before the step runs, so a frame drawn during its asynchronous work is already judged by
  // the new debts.
  owed = debts;
  void STEPS[step]();
}

/** As far as the phone can know: the browser tells of a lost network a little later. */
export const hasLine = () => isSocketConnected() || device.network.isConnected();
/** Otherwise the film would show nothing wrong whatever happens. */
export const wasSecretSeen = () => isSecretSeen;
export const leaksSeen = () => [...leaks];
