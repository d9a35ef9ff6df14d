import { beforeEach, expect, test } from "vitest";
import { formatNumber } from "@/wire/numbers";
import { findFirefox, HOW_TO_GET_FIREFOX, isFirefoxRequired } from "../../scripts/browsers.mjs";
import { openWorld } from "../harness";
import { register, unlock } from "../steps/accounts";
import { messageRow, openChat, shownTexts, write } from "../steps/chats";
import { addFriend } from "../steps/friends";

beforeEach(({ skip }) => {
  if (!findFirefox() && !isFirefoxRequired) skip(`There is no Firefox. ${HOW_TO_GET_FIREFOX}`);
});

test("somebody in Firefox signs up, writes with a friend in Chromium, and comes back", async () => {
  // Firefox finds the site at no other port than its own.
  const world = await openWorld({ settings: { publicUrl: null } });
  const [ada, ben] = await Promise.all([
    world.phone("phone-a", { firefox: "ordinary" }),
    world.phone("phone-b"),
  ]);
  // The browser's notice that a list was measured a frame late; Chromium keeps it off the console.
  ada.expectErrors(/ResizeObserver loop/);
  // On a busy machine, Firefox's own worker process now and then drops a request for a picture. A
  // fault of our service worker has another message.
  ada.expectErrors(/A ServiceWorker intercepted the request and encountered an unexpected error/);
  const [adasNumber, bensNumber] = await Promise.all([register(ada, "Ada"), register(ben, "Ben")]);

  await addFriend(ada, { name: "Ben", number: bensNumber });
  await openChat(ada, "Ben");
  await openChat(ben, formatNumber(adasNumber));
  await write(ada, "Hello from Firefox");
  await messageRow(ben, "Hello from Firefox").waitFor();
  await write(ben, "Hello from Chromium");
  await messageRow(ada, "Hello from Chromium").waitFor();

  await ada.stop();
  await write(ben, "While you were away");
  await ada.start();
  await unlock(ada);
  await openChat(ada, "Ben");
  await messageRow(ada, "While you were away").waitFor();
  await write(ada, "Here again");
  const story = ["Hello from Firefox", "Hello from Chromium", "While you were away", "Here again"];
  for (const phone of [ada, ben]) await expect.poll(() => shownTexts(phone, story)).toEqual(story);
});

test("a private window is told that it can't hold an account", async () => {
  // Firefox finds the site at no other port than its own.
  const world = await openWorld({ settings: { publicUrl: null } });
  const phone = await world.phone("phone-a", { firefox: "private" });
  await phone.sees(/^This window doesn’t let Yarvo store anything/);
  expect(await phone.page.getByRole("alert").textContent()).not.toMatch(/error/i);
});
