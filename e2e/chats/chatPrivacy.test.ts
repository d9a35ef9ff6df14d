import { expect, test } from "vitest";
import type { Phone } from "../harness/phone";
import { frontScreen, unlock } from "../steps/accounts";
import {
  leaveChat,
  leaveProfile,
  messageField,
  messageRow,
  openChat,
  openProfile,
  switchOfflineLock,
  write,
} from "../steps/chats";
import { openFriends } from "../steps/friends";

const inside = (phone: Phone) => phone.probe<typeof import("../probes/chatPrivacy.probe")>();

async function twoOpenChats(bensSize: "small" | "desktop" = "small") {
  const friends = await openFriends({
    probe: new URL("../probes/chatPrivacy.probe.ts", import.meta.url),
    ada: { theme: "dark", size: "large" },
    ben: { theme: "light", size: bensSize },
  });
  await Promise.all([openChat(friends.ada, "Ben"), openChat(friends.ben, "Ada")]);
  return friends;
}

function isInView(phone: Phone, text: string): Promise<boolean> {
  return messageRow(phone, text).evaluate((row) => {
    const { x, y, width, height } = row.getBoundingClientRect();
    return row.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  });
}

test("a chat is searched, locked while offline, and locked by a screenshot", async () => {
  const { ada, ben, bens } = await twoOpenChats();
  const filler = Array.from({ length: 120 }, (_, line) => `Line ${line}`);
  await inside(ada).sendTexts(bens, ["The Key is under the mat", ...filler]);
  await write(ada, "Got the keys?");
  await write(ben, "Which key");

  await (await openProfile(ben)).getByRole("button", { name: "Search" }).click();
  await ben.page.getByRole("searchbox").fill("Lamp");
  // A screen reader only announces changes to a region that it knows already.
  const regions = await ben.page.getByRole("status").elementHandles();
  const said = () => Promise.all(regions.map((region) => region.textContent()));
  await expect.poll(said).toContain("Nothing found");
  await ben.page.getByRole("searchbox").fill("KEY");
  await expect.poll(said).toContain("Match 1 of 3");
  await ben.tap("Older match");
  await ben.page.getByRole("searchbox").press("Enter");
  await ben.sees("Match 3 of 3");
  await ben.page.locator("input[type=search]:focus").waitFor({ state: "detached" });
  await expect.poll(() => isInView(ben, "under the mat")).toBe(true);
  await ben.tap("Newer match");
  await expect.poll(() => isInView(ben, "Got the keys?")).toBe(true);
  await ben.tap("Cancel");
  await messageField(ben).waitFor();

  // Ben is away when Ada sets the lock, and can't lift it once he knows of it.
  await ben.cutNetwork();
  await switchOfflineLock(ada);
  await ada.sees("You turned on the offline lock");
  await ben.restoreNetwork();
  await ben.tap("Learn more");
  await ben.sees("Ada has enabled offline lock.");
  expect(await ben.page.getByRole("switch").count()).toBe(0);
  await ben.page.getByTestId("modal_OfflineLock").getByRole("button", { name: "Back" }).click();
  await (await openProfile(ben)).getByRole("button", { name: "Media" }).click();
  const media = frontScreen(ben, "chatMedia");
  await media.getByRole("heading", { name: "Media" }).waitFor();
  await ben.cutNetwork();
  await media.getByText("This chat can’t be read while you’re offline.").waitFor();
  await media.getByRole("button", { name: "Back" }).click();
  await leaveProfile(ben);
  await ben.sees("Offline lock is on");
  expect(await ben.page.content()).not.toContain("Which key");
  await ben.restoreNetwork();
  await ben.noLongerSees("Offline lock is on");
  await switchOfflineLock(ada, false);
  await ben.sees("Ada turned off the offline lock");

  await inside(ada).blockUponScreenshot(bens);
  await inside(ben).takeScreenshot();
  await ada.sees("Chat locked");
  await ben.tap("Ask to unlock");
  await ada.sees("Ben asked you to unlock this chat");
  expect(await ben.page.getByTestId("messageRow").count()).toBe(0);
  await ada.tap("Unlock chat");
  await write(ben, "Sorry");
  await messageRow(ada, "Sorry").waitFor();
});

test("a clock starts only when its message is seen, and runs on while the app is closed", async () => {
  const { ada, ben, adas, bens } = await twoOpenChats("desktop");
  const onBens = () => inside(ben).disappearing(adas);
  await ada.tap("Disappearing");
  await ada.page.getByRole("option", { name: "5 minutes" }).click();
  // A screen reader that goes on to the button reads the rows on its way, and scrolls to each.
  await ada.page.getByRole("listbox").evaluate((wheel) => wheel.scrollBy(0, 1000));
  await ada.page.evaluate(() => new Promise(requestAnimationFrame));
  await ada.tap("Set");
  await ada.page.getByRole("button", { name: "Disappearing", pressed: true }).waitFor();
  const readOut = (text: string) =>
    ben.page.locator("[aria-live=polite]").getByText(text).waitFor({ state: "attached" });
  await readOut("Ada set messages to disappear: 5 minutes");

  // Under a sheet, and then behind the PIN, nothing counts as seen.
  await ben.tap("Disappearing");
  await ben.page.getByRole("button", { name: "Turn off" }).waitFor();
  await write(ada, "Side door");
  await messageRow(ada, "Side door").getByRole("img", { name: "Delivered" }).waitFor();
  await ben.hide();
  await ben.bringBack();
  await ben.sees("Enter your PIN");
  await write(ada, "At nine");
  await expect.poll(onBens).toEqual({ held: 2, running: [] });
  await unlock(ben);
  expect(await onBens()).toEqual({ held: 2, running: [] });

  // Nor while another window is in front of one that was left open.
  const putInFront = (isInFront: boolean) =>
    ben.page.evaluate((hasFocus) => {
      document.hasFocus = () => hasFocus;
      dispatchEvent(new Event(hasFocus ? "focus" : "blur"));
    }, isInFront);
  await putInFront(false);
  await ben.tap("Close");
  await write(ada, "Bring cash");
  await messageRow(ben, "Bring cash").waitFor();
  await expect.poll(onBens).toEqual({ held: 3, running: [] });
  await putInFront(true);
  await expect.poll(() => ada.page.getByRole("timer").count()).toBe(3);

  // If there is more than a screenful, only the clocks of the messages in view start.
  await leaveChat(ben);
  const codes = Array.from({ length: 30 }, (_, index) => `Code ${index}`);
  await inside(ada).sendTexts(bens, codes, 10);
  await expect.poll(onBens).toMatchObject({ held: 33 });
  await Promise.all([
    messageRow(ada, "Code 29").getByRole("timer").waitFor(),
    openChat(ben, "Ada"),
  ]);
  const { running } = await onBens();
  expect(running).not.toContain("Code 0");
  await ben.stop();

  await leaveChat(ada);
  const left = async (phone: Phone, partner: string) =>
    (await inside(phone).disappearing(partner)).running.toSorted();
  await expect.poll(() => left(ada, bens)).toEqual(["At nine", "Bring cash", "Side door"]);
  await ben.cutNetwork();
  await ben.start();
  await ben.sees("Enter your PIN");
  await expect.poll(() => left(ben, adas)).toEqual(["At nine", "Bring cash", "Side door"]);
  await unlock(ben);
  await frontScreen(ben, "messages").getByRole("searchbox").fill("Code 29");
  await ben.sees("Nothing found");
});
