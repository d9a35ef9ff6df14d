/*
 * Ada writes to Ben, who then signs in on another phone, and the test follows her text from
 * undelivered to readable there after a second try.
 */
import { expect, test } from "vitest";
import { messageRow, messageRows, openChat, write } from "../steps/chats";
import { openAda } from "../steps/friends";
import { signIn } from "../steps/signIn";

test("Ben's new phone has another key: Ada's chat says so once, and so does a text that it can't open", async () => {
  const { world, ada, bens } = await openAda();
  await openChat(ada, "Ben");
  await write(ada, "Dinner at eight?");

  const newPhone = await world.phone("phone-c");
  await signIn(newPhone, bens);
  const notice = messageRows(ada).filter({ hasText: "Encryption Key with Ben has changed" });
  await notice.waitFor();
  await messageRow(ada, "Dinner at eight?").getByRole("button", { name: "Not delivered" }).click();
  await ada.sees("The encryption key changed, so this message couldn’t be read.");
  await ada.tap("Try again");
  await openChat(newPhone, "Ada");
  await messageRow(newPhone, "Dinner at eight?").waitFor();
  await newPhone.sees("some messages couldn’t be read here");
  await newPhone.screenshot("unreadable messages");
  // Counted only at the end, so that a second notice caused by the new try or by the later steps
  // would be noticed.
  expect(await notice.count()).toBe(1);
});
