/** The server as a process, and two friends with a browser and a line each. */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { openLine } from "@testing/line";
import { createChatID } from "@/wire/chatId";
import { Phone, type Probe } from "../e2e/harness/phone";
import { buildSite } from "../e2e/harness/site";
import { register, unlock } from "../e2e/steps/accounts";
import { addFriend } from "../e2e/steps/friends";
import { createServerProcess, type ServerProcess } from "./serverProcess";

export type Hands = Probe<typeof import("./hands.probe")>;

export interface Person {
  name: string;
  number: string;
  phone: Phone;
  hands: Hands;
}

export interface Stage {
  server: ServerProcess;
  people: readonly Person[];
  chatId: string;
}

/** After a start of the app. */
export const whenStarted = (phone: Phone) => unlock(phone);

/** All that it starts has ended when it returns or throws. */
export async function onStage<Result>(play: (stage: Stage) => Promise<Result>): Promise<Result> {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-soak-"));
  const site = join(folder, "site");
  const server = createServerProcess(join(folder, "data"), site);
  const endings: (() => Promise<void>)[] = [server.kill];

  async function enter(name: string): Promise<Person> {
    const line = await openLine(server.port);
    const phone = new Phone(name.toLowerCase(), join(folder, name), line, { reducedMotion: true });
    endings.push(line.close, () => phone.kill());
    phone.expectNetworkErrors();
    await phone.start();
    const number = await register(phone, name);
    // Only what is stored can start while the line is dead, and the probe is from its first use on.
    await phone.page.waitForFunction(() => navigator.serviceWorker.controller);
    const hands: Hands = phone.probe();
    await hands.unfinished();
    return { name, number, phone, hands };
  }

  try {
    await buildSite(site, { probe: new URL("./hands.probe.ts", import.meta.url) });
    await server.start();
    const [ada, ben] = await Promise.all([enter("Ada"), enter("Ben")]);
    await addFriend(ada.phone, ben, { askBack: false });
    await addFriend(ben.phone, ada, { askBack: false });
    return await play({ server, people: [ada, ben], chatId: createChatID(ada.number, ben.number) });
  } finally {
    await Promise.allSettled(endings.map((end) => end()));
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}
