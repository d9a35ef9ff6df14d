import type { Locator } from "playwright-core";
import { openWorld } from "../harness";
import type { PhoneOptions } from "../harness/browser";
import type { Phone } from "../harness/phone";
import type { SiteOptions } from "../harness/site";
import { frontScreen, register } from "./accounts";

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

/** Ada and Ben, each on a phone, who have each other's number and a chat. */
export async function openFriends({ ada: adasLook, ben: bensLook, ...site }: FriendsOptions = {}) {
  const world = await openWorld(site);
  const [ada, ben] = await Promise.all([
    world.phone("phone-a", adasLook),
    world.phone("phone-b", bensLook),
  ]);
  const [adas, bens] = await makeFriends(ada, ben);
  return { world, ada, ben, adas, bens };
}
