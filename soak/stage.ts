/** The server as a process, and three people with a browser and a line each. One has a laptop too. */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { openLine } from "@testing/network/line";
import { createChatID } from "@/wire/chatId";
import { Phone, type Probe } from "../e2e/harness/phone";
import { openSite } from "../e2e/harness/site";
import { register, unlock } from "../e2e/steps/accounts";
import { addFriend } from "../e2e/steps/friends";
import { createServerProcess, type ServerProcess } from "./serverProcess";

/** Shorter than a round's end may take. */
const PATIENCE_MS = 90_000;

export type Hands = Probe<typeof import("./hands.probe")>;

export interface Person {
  name: string;
  number: string;
  /** Under which the model knows the device. */
  holder: string;
  phone: Phone;
  hands: Hands;
}

export interface Chat {
  /** For the journal. */
  name: string;
  chatId: string;
  people: readonly Person[];
  admins: readonly string[];
}

export interface Stage {
  server: ServerProcess;
  people: readonly Person[];
  pair: Chat;
  /** The first person has made the group, and the last one comes and goes. */
  group: Chat;
}

/** After a start of the app. */
export const whenStarted = (phone: Phone) => unlock(phone);

/** Tries again, as people do who see that it hasn't worked. */
export async function persistently(attempt: () => Promise<unknown>): Promise<void> {
  const deadline = performance.now() + PATIENCE_MS;
  for (;;) {
    try {
      await attempt();
      return;
    } catch (error) {
      if (performance.now() > deadline) throw error;
      await delay(500);
    }
  }
}

export async function bring(admin: Person, guest: Person, chatId: string): Promise<void> {
  await persistently(() => admin.hands.invite(chatId, guest.number));
  await persistently(() => guest.hands.join(chatId));
}

/**
 * After a WebSocket has failed, a phone polls. If it was silent for too long, the server has given up its line. And it
 * refuses an upload that has stood still.
 */
const TOO_LATE = /status of (4\d\d .*transport=polling|408 .*uploadfile)/;

/** All that it starts has ended when it returns or throws. */
export async function onStage<Result>(play: (stage: Stage) => Promise<Result>): Promise<Result> {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-soak-"));
  const site = join(folder, "site");
  let handsPath = "";
  const server = createServerProcess(join(folder, "data"), site);
  const phones: Phone[] = [];
  const endings: (() => Promise<void>)[] = [server.kill];

  async function switchOn(name: string): Promise<Phone> {
    const line = await openLine(server.port);
    // Without a pitch it finds no other on this machine.
    const phone = new Phone(name, join(folder, name), line, { reducedMotion: true, tone: 440 });
    phones.push(phone);
    endings.push(line.close, () => phone.kill());
    phone.expectNetworkErrors();
    phone.expectErrors(TOO_LATE);
    await phone.start();
    return phone;
  }

  async function takeInHand(phone: Phone): Promise<Hands> {
    // While the line is dead, only stored files can start, and the probe is stored at its first use.
    await phone.page.waitForFunction(() => navigator.serviceWorker.controller);
    const hands: Hands = phone.probe(handsPath);
    await hands.unfinished();
    return hands;
  }

  async function enter(name: string): Promise<Person> {
    const phone = await switchOn(name.toLowerCase());
    const number = await register(phone, name);
    return { name, number, holder: number, phone, hands: await takeInHand(phone) };
  }

  /** One more device of the same person. */
  async function linkLaptop({ name, number, hands }: Person): Promise<Person> {
    const phone = await switchOn("laptop");
    await phone.tap("Log in");
    await phone.tap("Link to your phone");
    const code = await phone.page.getByTestId("linkingCode").getAttribute("data-code");
    await hands.readCode(code ?? "");
    await whenStarted(phone);
    const holder = `${number} laptop`;
    return { name: `${name}'s laptop`, number, holder, phone, hands: await takeInHand(phone) };
  }

  try {
    const probe = new URL("./hands.probe.ts", import.meta.url);
    handsPath = (await openSite(site, { probe })).probePath;
    await server.start();
    const [ada, ben, eva] = await Promise.all([enter("Ada"), enter("Ben"), enter("Eva")] as const);
    await addFriend(ada.phone, ben, { askBack: false });
    await addFriend(ben.phone, ada, { askBack: false });
    await addFriend(ada.phone, eva, { askBack: false });
    // Only her contacts may invite her.
    await addFriend(eva.phone, ada, { askBack: false });
    const chatId = await ada.hands.createGroup("Soak");
    for (const guest of [ben, eva]) await bring(ada, guest, chatId);
    const laptop = await linkLaptop(ada);
    const people = [ada, ben, laptop, eva];
    const pair = {
      name: "pair",
      chatId: createChatID(ada.number, ben.number),
      people: [ada, ben, laptop],
      admins: [ada.number, ben.number],
    };
    const group = { name: "group", chatId, people, admins: [ada.number] };
    return await play({ server, people, pair, group });
  } catch (error) {
    await Promise.allSettled(phones.map((phone) => phone.screenshot("failed soak")));
    throw error;
  } finally {
    await Promise.allSettled(endings.map((end) => end()));
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}
