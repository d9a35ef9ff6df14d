/*
 * Follows two people from finding each other by number to renaming, blocking and parting, and a
 * first message that waits for its receiver. Both tests start from two registered phones, and
 * nearly each step on one phone is checked by what it or the other then shows. The steps build on
 * one another: a contact has to exist before it can be renamed, and the block must be lifted
 * before the contact is cut off.
 */
import { expect, test } from "vitest";
import { ECALLSTATES } from "@/wire/enums";
import { formatNumber } from "@/wire/numbers";
import { openWorld, type Phone } from "../harness";
import { frontScreen, register, unlock } from "../steps/accounts";
import { enterChat, leaveChat, leaveProfile, messageRow, openChat, write } from "../steps/chats";
import {
  addFriend,
  contactRow,
  openAddByNumber,
  openContacts,
  type Person,
  saveNumber,
} from "../steps/friends";
import { dismiss } from "../steps/settings";

const PLEASE_ADD_ME = "Please add me to your contacts.";

/**
 * Both phones register at the same time. Their numbers are known only afterwards, so they are
 * handed back together with the names for use in contact rows and forms.
 */
async function twoPeople() {
  const world = await openWorld();
  const [a, b] = await Promise.all([world.phone("phone-a"), world.phone("phone-b")]);
  const [first, second] = await Promise.all([register(a, "Ada"), register(b, "Ben")]);
  return { world, a, b, ada: { name: "Ada", number: first }, ben: { name: "Ben", number: second } };
}

async function chooseFor(phone: Phone, person: Person, action: string): Promise<void> {
  await contactRow(phone, person).click({ button: "right" });
  await phone.page.getByRole("menuitem", { name: action }).click();
}

/**
 * A restarted app is locked, so the unlocking belongs to it. The steps after it see only what was
 * stored or fetched anew.
 */
async function restart(phone: Phone): Promise<void> {
  await phone.restart();
  await unlock(phone);
}

test("two people find each other, and what they change holds after a restart", async () => {
  const { a, b, ada, ben } = await twoPeople();
  const adding = await openAddByNumber(a);
  // The same form takes three attempts. Her own number and an unknown one are refused, and the
  // form must stay open for the next.
  await saveNumber(adding, ada);
  await dismiss(a, "your own Quon");
  await saveNumber(adding, { name: "Nobody", number: "987654321" });
  await dismiss(a, "Nobody has this Quon");
  // The name typed is "Old friend", yet the notice calls him Ben, as he registered.
  await saveNumber(adding, { ...ben, name: "Old friend" });
  await a.sees("Contact added · Ben");
  // Ben is still at his first steps, in another tab.
  await b.page.getByTestId("tabBadge_messages").waitFor();
  await b.page.getByTestId("tab_messages").click();
  await b.sees(PLEASE_ADD_ME);

  await openContacts(b);
  await b.tap("Find by Quon");
  const quon = b.page.getByRole("textbox", { name: "Quon" });
  await quon.focus();
  // Until its word is picked, an input method writes the whole number anew with every key.
  const input = await b.page.context().newCDPSession(b.page);
  // Each composition replaces the one before, so the field is given "１" and then "１２". Code that
  // added every input to the last would end with 112 rather than 12.
  for (const text of ["１", "１２"]) {
    const caret = { selectionStart: text.length, selectionEnd: text.length };
    await input.send("Input.imeSetComposition", { text, ...caret });
  }
  await input.send("Input.insertText", { text: "１２" });
  await expect.poll(() => quon.inputValue()).toBe("12");
  // The number is filled in as it is shown to people, with its formatting, and has to be
  // understood that way.
  await quon.fill(formatNumber(ada.number));
  await b.tap("Add to contacts");
  await b.tap("Save");
  await frontScreen(b, "searchedContactComponent")
    .getByRole("button", { name: "Message Ada" })
    .waitFor();
  await frontScreen(b, "searchedContactComponent").getByTestId("back").click();
  await contactRow(b, ada).waitFor();

  await openContacts(a);
  await contactRow(a, ben).click();
  await a.tap("Edit");
  await a.page.getByRole("textbox", { name: "Contact name" }).fill("Benny");
  await a.tap("Save");
  await frontScreen(a, "chatViewDetails").getByRole("heading", { name: "Benny" }).waitFor();
  await leaveProfile(a);
  await contactRow(a, ben).getByText("Benny").waitFor();
  await chooseFor(a, ben, "Block");
  await dismiss(a, /Block .+\?/, "Block");
  await dismiss(a, /blocked/i);
  await contactRow(a, ben).waitFor({ state: "detached" });

  // The block has to outlast the restart: adding the number again is refused, and the name Benny
  // is still known in the list of blocked people.
  await restart(a);
  await saveNumber(await openAddByNumber(a), ben);
  await dismiss(a, "You’ve blocked this person");
  await frontScreen(a, "searchByYarvoNumber").getByTestId("back").click();
  await openContacts(a, "BLOCKED");
  await a.tap("Unblock Benny");
  await dismiss(a, "Benny", "Yes");
  await a.sees("You haven’t blocked anyone");
  await openContacts(a, "CONTACTS");

  await chooseFor(a, ben, "Cut off");
  await dismiss(a, "Cut off Benny?", "Cut off");
  await a.sees("No contacts yet");
  // Ben does nothing himself. Being cut off by Ada takes her out of his contacts too.
  await contactRow(b, ada).waitFor({ state: "detached" });
});

test("a first message waits in the requests of somebody who was away, until he accepts", async () => {
  const { world, a, b, ada, ben } = await twoPeople();
  // The setting is written straight into the server's store, before Ben's app stops, so no
  // settings screen takes part in this.
  world.server.store.accounts.update(ben.number, { allowMessages: ECALLSTATES.ALLOW_CONTACT_REQ });
  // Ben is stopped before he is added, so the request can reach him only when he starts again.
  await b.stop();
  await addFriend(a, ben);
  await a.sees(PLEASE_ADD_ME);

  await b.start();
  await unlock(b);
  await b.page.getByTestId("tab_friendsNRequests").getByText("Something new").waitFor();
  await openContacts(b);
  await b.tap("Accept");
  await enterChat(b);
  await messageRow(b, PLEASE_ADD_ME).waitFor();

  // One friend more than a request takes.
  await openChat(a, "Ben");
  await write(a, "Is that you?");
  await write(a, "It has been a while");
  await messageRow(b, "It has been a while").waitFor();
  await write(b, "It is");
  await messageRow(a, "It is").waitFor();

  await leaveChat(b);
  await openContacts(b, "CONTACTS");
  // The text is polled, as the row may stand there before its name does.
  await expect.poll(() => contactRow(b, ada).textContent()).toContain("Ada");
});
