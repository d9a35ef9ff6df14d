import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Locator } from "playwright-core";
import { openWorld } from "../harness";
import { ADDRESS, type PhoneOptions } from "../harness/browser";
import { FRIENDS, keptPath, makeOnce } from "../harness/kept";
import type { Phone } from "../harness/phone";
import { type SiteOptions, sharedPathOf } from "../harness/site";
import { addCompiled } from "../harness/visited";
import { createWorld, saveWorld } from "../harness/world";
import { frontScreen, register, unlock } from "./accounts";

export interface Person {
  name: string;
  number: string;
}

/** From any tab of the home screen. */
export async function openContacts(phone: Phone, filter?: string): Promise<void> {
  await phone.page.getByTestId("tab_friendsNRequests").click();
  if (filter) await phone.page.getByTestId(`filter_${filter}`).click();
}

export function contactRow(phone: Phone, { number }: Person): Locator {
  return phone.page.getByTestId(`friendsComponent_${number}`);
}

/** From any tab of the home screen to the screen that adds by number. */
export async function openAddByNumber(phone: Phone): Promise<Locator> {
  await phone.page.getByTestId("tab_messages").click();
  await phone.page.getByRole("button", { name: "Add contact", exact: true }).first().click();
  await phone.page
    .getByTestId("modal_AddFriendOptions")
    .getByRole("button", { name: /Quon/ })
    .click();
  return frontScreen(phone, "searchByYarvoNumber");
}

export async function saveNumber(screen: Locator, { name, number }: Person): Promise<void> {
  await screen.getByRole("textbox", { name: "Quon" }).fill(number);
  await screen.getByRole("textbox", { name: "Contact name" }).fill(name);
  await screen.getByRole("button", { name: "Save" }).click();
}

/**
 * Adds `friend` on `phone`, and ends on the chat list. Unless `askBack` is false, a friend who
 * hasn't added the phone's owner gets the message that asks for it, so the two have a chat.
 */
export async function addFriend(phone: Phone, friend: Person, { askBack = true } = {}) {
  const screen = await openAddByNumber(phone);
  if (!askBack) await screen.getByText("Ask them to add you too").click();
  await saveNumber(screen, friend);
  await frontScreen(phone, "messages").waitFor();
}

/**
 * Signs both up, and has each add the other. One after the other: only somebody who hasn't added Ada
 * yet is asked to, and so has a chat with her. Resolves with their numbers.
 */
export async function makeFriends(ada: Phone, ben: Phone): Promise<[adas: string, bens: string]> {
  const [adas, bens] = await Promise.all([register(ada, "Ada"), register(ben, "Ben")]);
  await addFriend(ada, { name: "Ben", number: bens });
  await addFriend(ben, { name: "Ada", number: adas }, { askBack: false });
  return [adas, bens];
}

export interface FriendsOptions extends SiteOptions {
  ada?: PhoneOptions;
  ben?: PhoneOptions;
}

const NUMBERS = "numbers.json";

async function saveFriends(folder: string): Promise<void> {
  const world = await createWorld({ settings: ADDRESS });
  try {
    const [ada, ben] = await Promise.all([world.phone("phone-a"), world.phone("phone-b")]);
    const numbers = await makeFriends(ada, ben);
    for (const { page, errors } of [ada, ben]) {
      await page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
      if (errors.length > 0) throw new AggregateError(errors, "Making friends failed");
    }
    await saveWorld(world, folder);
    await world.startServer();
    await Promise.all(
      [ada, ben].map((phone) => addCompiled(join(folder, phone.name), phone, () => unlock(phone))),
    );
    await writeFile(join(folder, NUMBERS), JSON.stringify(numbers));
  } finally {
    await world.close();
  }
}

/** What `openFriends` goes on from. */
export async function keepFriends(): Promise<string> {
  const folder = keptPath(FRIENDS);
  if (!folder) throw new Error("Only a test run keeps friends");
  await makeOnce(folder, saveFriends);
  return folder;
}

/** The phone was made in the dark theme, and remembers that. Another one holds from the next start on. */
async function changeTheme(phone: Phone, { theme = "dark" }: PhoneOptions = {}): Promise<void> {
  if (theme === "dark") return;
  const probe = sharedPathOf(new URL("../probes/theme.probe.ts", import.meta.url));
  await phone.page.getByTestId("pinComponent_View_1").waitFor();
  await phone.probe<typeof import("../probes/theme.probe")>(probe).chooseTheme(theme);
  await phone.open();
}

async function openKept(site: SiteOptions) {
  const saved = await keepFriends();
  const world = await openWorld({ ...site, settings: { ...ADDRESS, ...site.settings }, saved });
  const [adas, bens]: [string, string] = JSON.parse(await readFile(join(saved, NUMBERS), "utf8"));
  async function openPhone(name: string, look?: PhoneOptions): Promise<Phone> {
    const phone = await world.phone(name, look);
    await changeTheme(phone, look);
    await unlock(phone);
    return phone;
  }
  return { openPhone, people: { world, adas, bens } };
}

/** Ada and Ben, each on a phone, who have each other's number and a chat. */
export async function openFriends({ ada, ben, ...site }: FriendsOptions = {}) {
  const { openPhone, people } = await openKept(site);
  const phones = await Promise.all([openPhone("phone-a", ada), openPhone("phone-b", ben)]);
  return { ...people, ada: phones[0], ben: phones[1] };
}

/** The same two, but Ben is away: his phone stays off, which saves a browser. */
export async function openAda({ ada, ...site }: Omit<FriendsOptions, "ben"> = {}) {
  const { openPhone, people } = await openKept(site);
  return { ...people, ada: await openPhone("phone-a", ada) };
}
