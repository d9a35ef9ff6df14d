/*
 * Walks one phone through up to 60 steps of locking, calling, leaving and losing the line, and
 * expects that the probe saw no leak of the chat. Seeded dice pick each step and pause, so the
 * same seed draws the same walk. A model of what the owner owes decides which steps are possible;
 * the probe takes the chosen step and is handed the debts that hold after it. Leaks are read once,
 * at the end.
 */
import { expect, test } from "vitest";
import { sharedPathOf } from "../harness/site";
import type * as covers from "../probes/covers.probe";
import type * as home from "../probes/home.probe";
import { PIN } from "../steps/accounts";
import { openAda } from "../steps/friends";

const STEPS = 60;
const SECRET = "Marzipan";
/** The first contact that `seedChats` stores. */
const FRIEND = "700000000";

/** Each day has an order of its own, so that whoever tries again meets the same one. */
const seed = Number(process.env.COVERS_SEED ?? Math.floor(Date.now() / 86_400_000));

function createDice(): (sides: number) => number {
  let state = Math.imul(seed, 2_654_435_761);
  return (sides) => {
    // The shift makes the state an unsigned 32-bit number, so the roll lies between 0 and sides -
    // 1: a state of 3,000,000,000 with five sides gives 3.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((state / 2 ** 32) * sides);
  };
}

/** What the phone's owner still owes, by the rules of `docs/lock.md` and not by the app's own word. */
function createDebts(hasGate: boolean) {
  const owed = new Set<"pin" | "decoy" | "touch" | "line">();
  let call: "none" | "ringing" | "covered" | "uncovered" = "none";
  let [isAway, hasLine, isPinSkipped] = [false, true, false];
  let [isPinDue, isPinDueAfterCall, wasLeftInCall, hasPicture] = [false, false, false, false];
  // Once the PIN was entered for hours, nothing adds this debt again, so the PIN and decoy steps
  // drop out for the rest of the walk.
  const owePin = () => !isPinSkipped && owed.add("pin");
  const oweTouch = () => hasGate && owed.add("touch");
  const isOpen = () => owed.size === 0 && !isAway && call === "none";
  const isAsked = () => !isAway && (owed.has("pin") || owed.has("decoy"));
  const isAskedToTouch = () => !isAway && owed.has("touch");

  function enterPin(isForHours: boolean): void {
    isPinSkipped = isForHours;
    // A PIN given during the call settles the one due at its end. The touch stays due, because
    // wasLeftInCall is kept.
    isPinDueAfterCall = false;
    owed.delete("pin");
    owed.delete("decoy");
  }
  function ring(withPicture: boolean): void {
    call = "ringing";
    hasPicture = withPicture;
  }

  /** When a step can be taken, and what it changes. */
  const rules: Record<covers.Step, [isPossible: () => boolean, change: () => unknown]> = {
    openChat: [isOpen, () => {}],
    ask: [isOpen, () => {}],
    enterPin: [isAsked, () => enterPin(false)],
    enterPinForHours: [isAsked, () => enterPin(true)],
    enterDecoy: [() => !isAway && owed.has("pin"), () => owed.add("decoy")],
    touch: [isAskedToTouch, () => owed.delete("touch")],
    touchWrongly: [isAskedToTouch, () => {}],
    ring: [() => call === "none" && !owed.has("decoy"), () => ring(false)],
    ringWithPicture: [() => call === "none" && !owed.has("decoy"), () => ring(true)],
    dial: [isOpen, () => (call = "uncovered")],
    accept: [
      () => call === "ringing" && !isAway && owed.size === 0,
      () => (call = hasPicture ? "uncovered" : "covered"),
    ],
    endCall: [
      () => call !== "none",
      () => {
        // Someone who leaves while it rings owes the PIN only on return, or here if the ringing
        // ends first.
        if (isPinDueAfterCall || (isAway && isPinDue)) owePin();
        if (wasLeftInCall) oweTouch();
        call = "none";
        isPinDueAfterCall = wasLeftInCall = false;
      },
    ],
    leave: [
      () => !isAway,
      () => {
        isAway = true;
        // An uncovered call can be returned to without the PIN, which then falls due when the call
        // ends. A ringing or covered one asks for it on return.
        if (call === "none") owePin();
        else isPinDue = call !== "uncovered";
        if (call === "none" || call === "ringing") oweTouch();
        else isPinDueAfterCall = wasLeftInCall = true;
      },
    ],
    comeBack: [
      () => isAway,
      () => {
        isAway = false;
        if (isPinDue) owePin();
        isPinDue = false;
        if (!hasLine) owed.add("line");
      },
    ],
    loseLine: [
      () => hasLine && !isAway,
      () => {
        hasLine = false;
        owed.add("line");
      },
    ],
    findLine: [
      () => !hasLine,
      () => {
        hasLine = true;
        owed.delete("line");
      },
    ],
  };
  return { owed, rules };
}

/** They lead back to open chats, so they are taken more often. */
const OPENING: readonly string[] = [
  "enterPin",
  "enterPinForHours",
  "touch",
  "comeBack",
  "findLine",
];

test(`no picture shows a chat while its owner owes a proof, whatever ends as something else begins (COVERS_SEED=${seed})`, async () => {
  const probe = new URL("../probes/covers.probe.ts", import.meta.url);
  const { ada } = await openAda({ ada: { realMotion: true }, probe });
  const on = ada.probe<typeof covers>();
  const dice = createDice();
  const hasGate = dice(3) > 0;
  const homePath = sharedPathOf(new URL("../probes/home.probe.ts", import.meta.url));
  await ada.probe<typeof home>(homePath).seedChats([{ name: SECRET }]);
  await on.begin({ pin: PIN, decoyPin: "1111", hasGate, friend: FRIEND, secret: SECRET });

  // The probe must have seen the secret once, or an empty list of leaks would prove nothing.
  await expect.poll(on.wasSecretSeen).toBe(true);

  const { owed, rules } = createDebts(hasGate);
  const names = Object.keys(rules) as covers.Step[];
  for (let count = 0; count < STEPS; count++) {
    const possible = names.filter((name) => rules[name][0]());
    const opening = possible.filter((name) => OPENING.includes(name));
    // Each opening step counts four times: away, without a line or a call, comeBack has 4 of 10
    // chances.
    const choices = [...possible, ...opening, ...opening, ...opening];
    const step = choices[dice(choices.length)];
    if (!step) break;
    if (step === "loseLine") {
      await ada.cutNetwork();
      // The phone takes its time to notice.
      await expect.poll(on.hasLine).toBe(false);
    }
    // The model moves first, so that the probe gets the debts that follow from this step.
    rules[step][1]();
    await on.take(step, [...owed]);
    // The phone may be connected before anything that follows here is heard there.
    if (step === "findLine") await ada.restoreNetwork();
    // Two of the five pauses are zero, so that a step can begin while the last one is still
    // ending.
    await ada.page.waitForTimeout([0, 0, 20, 100, 300][dice(5)] ?? 0);
  }
  expect(await on.leaksSeen()).toEqual([]);
});
