import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { Locator } from "playwright-core";
import { createChatID } from "@/wire/chatId";
import type { Phone } from "../../../e2e/harness/phone";
import { PROBE_PATH } from "../../../e2e/harness/site";
import { createWorld } from "../../../e2e/harness/world";
import { enterPin, PIN, register, unlock } from "../../../e2e/steps/accounts";
import { chatScreen, enterChat, leaveChat } from "../../../e2e/steps/chats";
import { boxOf } from "../../../e2e/steps/gestures";
import { atMost, type Figure, median, repeat } from "../../figure";
import { slowDown } from "../../slower";
import {
  longestInteraction,
  PAD,
  sinceInput,
  untilSeen,
  watchScreen,
  whenFirstShown,
} from "./screen";

const RUNS = 5;
const DEVICE = { chats: 500, messages: 50_000 };
const SLOWER_PROCESSOR = 4;
const PARTNER = "299999999";
const ROW = '[data-testid^="chatRow_"]';
/** How each message of the history begins. */
const WORDS = "Are we";
const BARE_PATH = "/bare.html";
/** From seeing something to the finger on it, and from one digit to the next. */
const REACH_MS = 300;
const NEXT_DIGIT_MS = 150;
/** How long a finger stays down as it taps a chat, which the app makes use of. */
const TAP_MS = 70;
/** For somebody who looks up first. By then the app has done what it does ahead. */
const REST_MS = 4000;

interface Place {
  x: number;
  y: number;
}

interface OldPhone {
  phone: Phone;
  chatId: string;
  newest: string;
  /** Where the keys are. To ask the page at each start would give it work while it is timed. */
  digits: Place[];
}

const probeOf = (phone: Phone) => phone.probe<typeof import("./probe")>();

async function middleOf(target: Locator): Promise<Place> {
  const { x, y, width, height } = await boxOf(target);
  return { x: x + width / 2, y: y + height / 2 };
}

const touch = (phone: Phone, { x, y }: Place) => phone.page.touchscreen.tap(x, y);

async function tap(phone: Phone, place: Place): Promise<void> {
  const devtools = await phone.page.context().newCDPSession(phone.page);
  const send = (type: "touchStart" | "touchEnd", touchPoints: Place[]) =>
    devtools.send("Input.dispatchTouchEvent", { type, touchPoints });
  // The page may be too busy to answer by the time that the finger lifts.
  await Promise.all([send("touchStart", [place]), pause(TAP_MS).then(() => send("touchEnd", []))]);
}

/** Whoever has it is asked for the PIN at each start. */
async function makeOld(phone: Phone): Promise<OldPhone> {
  const me = await register(phone, "Ada");
  const newest = await probeOf(phone).seed(PARTNER, DEVICE);
  const chatId = createChatID(me, PARTNER);
  await phone.restart();
  const key = (digit: string) =>
    phone.page.getByTestId("pinComponent_View_1").getByRole("button", { name: digit, exact: true });
  const digits: Place[] = [];
  for (const digit of PIN) digits.push(await middleOf(key(digit)));
  await unlock(phone);

  await phone.page.getByTestId(`chatRow_${chatId}`).click();
  // An account's very first chat opens behind a caution.
  await enterChat(phone);
  await leaveChat(phone);
  return { phone, chatId, newest, digits };
}

/** A browser that has just started, on a slow processor, and has seen nothing of the app's address yet. */
async function startCold(phone: Phone, first = PAD): Promise<() => Promise<void>> {
  await phone.stop();
  await phone.switchOn();
  await watchScreen(phone, first);
  return slowDown(phone.processGroup, SLOWER_PROCESSOR);
}

/** From the tap on the icon to the chat list. */
async function toList({ phone, digits }: OldPhone, restMs: number) {
  const [pad] = await Promise.all([whenFirstShown(phone), phone.open()]);
  await pause(restMs);
  // Fingers don't wait for the page to answer.
  const taps = digits.map(async (digit, index) => {
    await pause((index + 1) * NEXT_DIGIT_MS);
    await touch(phone, digit);
  });
  const [list] = await Promise.all([sinceInput(phone, ROW), ...taps]);
  return { pad, list };
}

async function useDaily(old: OldPhone) {
  const { phone, chatId, newest } = old;
  const endSlowness = await startCold(phone);
  const start = await toList(old, REST_MS);
  const row = await middleOf(phone.page.getByTestId(`chatRow_${chatId}`));
  const [chat] = await Promise.all([
    // While a screen slides in, it takes no taps: the second of a hasty hand isn't meant for it.
    untilSeen(phone, `[data-created="${newest}"]`),
    pause(REACH_MS).then(() => tap(phone, row)),
  ]);
  const back = await middleOf(chatScreen(phone).getByRole("button", { name: /^Back/ }));
  await pause(REST_MS);
  await longestInteraction(phone);
  await touch(phone, back);
  await sinceInput(phone, ROW);
  await pause(REACH_MS);
  const interaction = await longestInteraction(phone);
  await endSlowness();
  return { ...start, chat, back: interaction };
}

async function useInHaste(old: OldPhone): Promise<number> {
  const endSlowness = await startCold(old.phone);
  const { list } = await toList(old, REACH_MS);
  await endSlowness();
  return list;
}

/** As the lock's switch stands by itself: whoever has typed the PIN isn't asked again for hours. */
async function stopAsking(phone: Phone): Promise<void> {
  await phone.restart();
  const lock = phone.page.getByTestId("pinComponent_View_1");
  await lock.getByRole("switch").check();
  await enterPin(phone);
  await lock.waitFor({ state: "detached" });
  // What that stores has still to reach the disk.
  await pause(REST_MS);
}

/** From the tap on the icon until the list can be read and touched. */
async function startUnasked({ phone }: OldPhone): Promise<number> {
  const endSlowness = await startCold(phone, { selector: ROW, text: WORDS });
  const [list] = await Promise.all([whenFirstShown(phone), phone.open()]);
  await pause(REACH_MS);
  await endSlowness();
  return list;
}

async function useBarePage({ phone, chatId }: OldPhone) {
  const endSlowness = await startCold(phone);
  await phone.open(BARE_PATH);
  const pad = await phone.page.evaluate<number>("globalThis.account");
  const bare = probeOf(phone);
  const list = await bare.showList();
  const chat = await bare.showChat(chatId);
  const back = await bare.showList();
  await endSlowness();
  return { pad, list, chat, back };
}

function writeBarePage(folder: string): void {
  const script = `import { showAccount } from "${PROBE_PATH}"; globalThis.account = showAccount();`;
  writeFileSync(join(folder, "bare.js"), script);
  const page = '<!doctype html><script type="module" src="/bare.js"></script>';
  writeFileSync(join(folder, BARE_PATH), page);
}

/** What somebody with a long history waits for several times a day, on a cheap phone. */
export async function dailyStart(times = RUNS): Promise<Figure[]> {
  const world = await createWorld({ probe: new URL("./probe.ts", import.meta.url) });
  try {
    writeBarePage(world.siteFolder);
    const old = await makeOld(await world.phone("phone-a"));
    const runs = await repeat(times, async () => ({
      bare: await useBarePage(old),
      app: await useDaily(old),
      hasty: await useInHaste(old),
    }));
    await stopAsking(old.phone);
    const unasked = await repeat(times, () => startUnasked(old));
    const figure = (name: string, value: number[], bare: number[], limit: number) =>
      atMost({ name, value: median(value), unit: "ms", bare: median(bare) }, limit);
    const bareLists = runs.map(({ bare }) => bare.list);
    return [
      figure(
        "start.pad",
        runs.map(({ app }) => app.pad),
        runs.map(({ bare }) => bare.pad),
        600,
      ),
      figure(
        "start.list",
        runs.map(({ app }) => app.list),
        bareLists,
        400,
      ),
      figure(
        "start.listInHaste",
        runs.map(({ hasty }) => hasty),
        bareLists,
        400,
      ),
      figure(
        "start.listUnasked",
        unasked,
        runs.map(({ bare }) => bare.pad + bare.list),
        1000,
      ),
      figure(
        "start.chat",
        runs.map(({ app }) => app.chat),
        runs.map(({ bare }) => bare.chat),
        180,
      ),
      figure(
        "start.back",
        runs.map(({ app }) => app.back),
        runs.map(({ bare }) => bare.back),
        200,
      ),
    ];
  } finally {
    await world.close();
  }
}
