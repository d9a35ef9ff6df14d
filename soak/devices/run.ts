/**
 * Two people with a phone and a laptop each, of which any may be away. Once all are back, both
 * devices of an account must hold the same.
 */
import { setTimeout as pause } from "node:timers/promises";
import { startTestServer } from "@testing/network/server";
import { allTold, chatOf, eventually, say } from "@testing/phones/chatting";
import { joinWhenInvited, sayIn } from "@testing/phones/grouping";
import { befriend } from "@testing/phones/messenger";
import { vi } from "vitest";
import { isExpected } from "@/wire/expected";
import { createRandom } from "../random";
import { DEEDS, type Doer, perform } from "./deeds";
import { getIn, type Hands, openLaptop, openPhone, restart } from "./hands";
import { differencesOf, holdingsOf } from "./holdings";

export interface DevicesRun {
  seed: number;
  rounds: number;
  log(line: string): void;
}

const DEEDS_IN_ROUND = 20;
const REST_MS = 60_000;
/** All devices come back after minutes, so that a time that a device makes up shows. */
const JUMP_MS = 150_000;
/** What two devices write within that time may cross. */
const CROSSING_MS = 500;

interface Device {
  name: string;
  hands: Hands;
  isAway: boolean;
}

interface Account {
  name: string;
  phone: Device;
  laptop: Device;
}

function accountOf(phone: Hands, laptop: Hands): Account {
  const name = phone.userName;
  return {
    name,
    phone: { name: `${name}'s phone`, hands: phone, isAway: false },
    laptop: { name: `${name}'s laptop`, hands: laptop, isAway: false },
  };
}

async function comeBack({ hands }: Device): Promise<void> {
  // With a former PIN it isn't let in.
  await hands.goOnline().catch((error: unknown) => {
    if (!isExpected(error)) throw error;
  });
  await getIn(hands);
}

async function comeOrGo(device: Device): Promise<void> {
  await (device.isAway ? comeBack(device) : device.hands.goOffline());
  device.isAway = !device.isAway;
}

/** Its line breaks, or the app is killed, at whatever moment of a deed. */
async function interrupt(device: Device, how: "line" | "kill", afterMs: number): Promise<void> {
  await pause(afterMs);
  await device.hands.goOffline();
  device.isAway = true;
  if (how === "kill") device.hands = await restart(device.hands);
}

/** What a device has yet to tell. */
async function unsaidOn({ name, hands }: Device): Promise<string[]> {
  const { dbService, userNumber } = hands;
  const held = await dbService.getChatsWithHeldEvents(userNumber);
  const waiting = await dbService.getPendingSocketEvents(userNumber);
  return [
    ...held.map((chat) => `${name} still holds events back, of ${JSON.stringify(chat)}`),
    ...waiting.map((event) => `${name} still has to send ${event.eventName}: ${event.eventData}`),
  ];
}

async function judge(accounts: readonly Account[], apart: ReadonlySet<string>): Promise<string[]> {
  const found: string[] = [];
  for (const { name, phone, laptop } of accounts) {
    found.push(...(await unsaidOn(phone)), ...(await unsaidOn(laptop)));
    const here = await holdingsOf(phone.hands, apart);
    const there = await holdingsOf(laptop.hands, apart);
    found.push(...differencesOf(here, there).map((line) => `${name}: ${line}`));
  }
  return found;
}

/** Whether a group's first words wait for somebody to join, on whichever device has them. */
async function awaitsFirst(groupId: string, { phone, laptop }: Account): Promise<boolean> {
  const waiting = [phone, laptop].map(({ hands }) =>
    hands.dbService.getPendingMessagesByGroupId(groupId),
  );
  return (await Promise.all(waiting)).some((rows) => rows !== null);
}

/** Resolves with what differs. */
export async function runDevices({ seed, rounds, log }: DevicesRun): Promise<string[]> {
  // Somebody comes back to the group more often than a day allows.
  const server = await startTestServer({ limits: { groupRequests: 1000 } });
  const random = createRandom(seed);
  const [ada, ben] = [await openPhone(server, "Ada"), await openPhone(server, "Ben")];
  await befriend(ada, ben);
  await say(ada, ben, "m0");
  const members = [ben.userNumber];
  const { groupId } = await ada.groupActions.create({ name: "Soak", members });
  await joinWhenInvited(ben, groupId);
  const accounts: [Account, Account] = [
    accountOf(ada, await openLaptop(server, ada)),
    accountOf(ben, await openLaptop(server, ben)),
  ];
  const devices = accounts.flatMap(({ phone, laptop }) => [phone, laptop]);
  const chats = [chatOf(ada, ben), groupId];
  const numbers = [ada.userNumber, ben.userNumber];
  /** Chats whose newest message needn't be the same everywhere: it was written while apart, or has crossed with another. */
  const apart = new Set<string>();
  /** Who was last at something in each chat. */
  const lastIn = new Map<string, { device: Device; at: number }>();
  const deck = DEEDS.flatMap((deed) => Array.from({ length: deed.weight }, () => deed));

  let ahead = 0;
  const realNow = Date.now;
  const clock = vi.spyOn(Date, "now").mockImplementation(() => realNow() + ahead);
  let step = 0;
  for (let round = 1; round <= rounds; round++) {
    log(`Round ${round}`);
    for (let at = 0; at < DEEDS_IN_ROUND; at++) {
      const device = random.pick(devices);
      if (random.below(4) === 0) {
        await comeOrGo(device);
        log(`  ${device.name} ${device.isAway ? "goes away" : "comes back"}`);
      }
      const { hands } = device;
      if (!hands.globalState.currentUser) {
        if (device.isAway) continue;
        await getIn(hands);
      }
      const chatId = random.pick(chats);
      const [partner = ""] = numbers.filter((number) => number !== hands.userNumber);
      const isPair = chatId !== groupId;
      const deed = random.pick(deck);
      const isStruck = random.below(8) === 0 && !deed.isRequest;
      const blow = isStruck ? random.pick(["line", "kill"] as const) : undefined;
      const afterMs = random.below(30);
      const own = devices.filter((it) => it.hands.userNumber === hands.userNumber);
      const doer: Doer = {
        ...{ hands, chatId, random },
        // After a new PIN the line is made anew.
        isAway: device.isAway || hands.socketState.get() !== "connected",
        own: own.map((it) => it.hands),
        isWhole: own.every((it) => !it.isAway),
        other: partner,
        theirs: devices.filter((it) => it.hands.userNumber === partner).map((it) => it.hands),
        partner: isPair ? partner : undefined,
        step: ++step,
      };
      const outcome = perform(deed, doer).catch((error: unknown) => {
        if (blow === "kill" || (blow && isExpected(error))) return `is told: ${error}`;
        throw error;
      });
      if (blow) {
        log(`  ${device.name} is struck (${blow}) ${afterMs} ms into what follows`);
        apart.add(chatId);
        await interrupt(device, blow, afterMs);
      }
      // The app is gone, so nobody hears how the deed ends.
      const done = blow === "kill" ? "was at it" : await outcome;
      if (!done) continue;
      log(`  ${Date.now()} ${device.name} ${done} in the ${isPair ? "pair" : "group"}`);
      const last = lastIn.get(chatId);
      const hasCrossed = last && last.device !== device && Date.now() - last.at < CROSSING_MS;
      if (hasCrossed || devices.some(({ isAway }) => isAway)) apart.add(chatId);
      lastIn.set(chatId, { device, at: Date.now() });
      await pause(random.below(2) * 100);
    }

    log("All come back.");
    ahead += JUMP_MS;
    for (const device of devices) {
      // The leap has ended the other connections too.
      await device.hands.goOffline();
      await comeBack(device);
      device.isAway = false;
    }
    const [adas, bens] = accounts.map(({ phone }) => phone.hands);
    if (!adas || !bens) throw new Error("Somebody has no phone");
    await allTold(bens);
    const standing = () => server.store.groups.member(groupId, bens.userNumber)?.standing;
    if (standing() === "invited" && (await awaitsFirst(groupId, accounts[0]))) {
      await joinWhenInvited(bens, groupId);
    }
    const deadline = performance.now() + REST_MS;
    let found = await judge(accounts, apart);
    while (found.length > 0 && performance.now() < deadline) {
      await pause(200);
      found = await judge(accounts, apart);
    }
    if (found.length > 0) return found;
    // From here on all agree again on what is newest.
    await say(adas, bens, `m${++step}`);
    apart.clear();
    // Whoever isn't in the group hears of nothing new there.
    if (standing() === "joined") await sayIn(groupId, adas, `m${++step}`);
    else apart.add(groupId);
    await eventually(() => judge(accounts, apart)).toEqual([]);
  }
  clock.mockRestore();
  await server.stop();
  return [];
}
