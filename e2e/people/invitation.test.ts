/*
 * Passes invitation links from one phone to another, as a start path or as pasted text, and checks
 * what the receiving phone does with them. Every test opens a world of its own, and the link
 * travels between its phones only as a string. The order of steps across phones matters, because a
 * link works for the first person who follows it and is spent for the next.
 */
import { test } from "vitest";
import { openWorld, type Phone } from "../harness";
import { chooseName, frontScreen, register, unlock } from "../steps/accounts";
import { enterChat, leaveChat, messageRow, openChat, write } from "../steps/chats";
import { openAddByNumber, openContacts } from "../steps/friends";

/**
 * Gives back the whole copied text, not just the link in it. The wait for the notice starts
 * together with the tap, so a short-lived notice isn't missed.
 */
async function copyInvitation(phone: Phone): Promise<string> {
  await openContacts(phone);
  // The notice shows for three seconds.
  await Promise.all([phone.sees("Link copied"), phone.tap("Invite by link")]);
  return phone.page.evaluate(() => navigator.clipboard.readText());
}

/** Gives the path of the link, since every phone reaches the server under a name of its own. */
async function makeInvitation(phone: Phone): Promise<string> {
  const text = await copyInvitation(phone);
  // Whatever stands before the first "http" is cut off. URLSearchParams escapes the rest, a slash
  // becoming %2F, so the link stays one value of the query.
  return `/?${new URLSearchParams({ link: text.slice(text.indexOf("http")) })}`;
}

test("a link brings a newcomer into a chat, where nothing counts as read behind the lock", async () => {
  const world = await openWorld({ firstVisit: true });
  const ada = await world.phone("phone-a");
  await register(ada, "Ada");
  const invitation = await makeInvitation(ada);

  const ben = await world.phone("phone-b", { path: invitation });
  await ben.sees(/^You’ve been invited/);
  await chooseName(ben, "Ben");
  await ben.sees("Choose a 4-digit PIN");
  // The restart falls between the name and the PIN. The invitation has to outlast it, or "Open
  // chat" wouldn't be offered after registering.
  await ben.restart();
  await register(ben, "Ben");
  await ben.tap("Open chat");
  await enterChat(ben);
  await ada.tap("Done");
  await openChat(ada, "Ben");

  // Hiding and bringing back puts the lock up on Ben's phone before Ada writes. Waiting for
  // "Delivered" keeps the next step from running ahead of the message.
  async function writeBehindBensLock(text: string): Promise<void> {
    await ben.hide();
    await ben.bringBack();
    await write(ada, text);
    await messageRow(ada, text).getByRole("img", { name: "Delivered" }).waitFor();
  }
  const adasRow = frontScreen(ben, "messages").getByRole("button", { name: /^Ada/ });
  const unread = adasRow.getByTestId("unreadCount");

  await writeBehindBensLock("Are you there?");
  await ben.page.reload();
  await unlock(ben);
  await unread.waitFor();

  await openChat(ben, "Ada");
  await writeBehindBensLock("Still there?");
  await unlock(ben);
  await messageRow(ben, "Still there?").waitFor();
  await leaveChat(ben);
  await adasRow.getByText("Still there?").waitFor();
  // A missing count proves something only once the row shows the new text, hence the wait before
  // this one.
  await unread.waitFor({ state: "detached" });
});

test("a link that is spent, or can't be looked up, says what to do", async () => {
  const world = await openWorld();
  const [ada, ben] = await Promise.all([world.phone("phone-a"), world.phone("phone-b")]);
  await Promise.all([register(ada, "Ada"), register(ben, "Ben")]);
  const invitation = await makeInvitation(ada);

  ben.expectNetworkErrors();
  await ben.page.context().route(/linkinfo/, (request) => request.abort());
  await ben.open(invitation);
  await unlock(ben);
  await ben.sees("Check your connection and open it again");
  await ben.page.context().unrouteAll();
  // The same link again: a look-up that failed must not have used it up.
  await ben.open(invitation);
  await unlock(ben);
  await ben.sees("Contact added");

  const cleo = await world.phone("phone-c", { path: invitation });
  await register(cleo, "Cleo");
  await cleo.sees("Ask for a new one");
});

test("an invitation that is pasted where a number is asked for is followed", async () => {
  const world = await openWorld();
  const [ada, ben] = await Promise.all([world.phone("phone-a"), world.phone("phone-b")]);
  await Promise.all([register(ada, "Ada"), register(ben, "Ben")]);
  const invitation = await copyInvitation(ada);

  const field = (await openAddByNumber(ben)).getByRole("textbox", { name: "Quon" });
  // A dispatched paste event puts no text into the field by itself, so only the app's own paste
  // handling can lead to the new contact.
  await field.evaluate((element, text) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", text);
    const paste = { clipboardData, bubbles: true, cancelable: true };
    element.dispatchEvent(new ClipboardEvent("paste", paste));
  }, invitation);
  await ben.sees("Contact added");
  await ben.tap("Open chat");
  await enterChat(ben);
});
