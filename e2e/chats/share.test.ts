/*
 * Ada has two contacts called Sam, who are really Cleo and Ben, and the test checks that
 * forwarding keeps them apart. Ada and Ben use full phones, whereas Cleo is a chatter without a
 * page, whose messages are read from her store. Afterwards Ada sends Cleo's card to Ben, who saves
 * her from it.
 */
import { eventually, openChatter } from "@testing/phones/chatting";
import { expect, test } from "vitest";
import { createChatID } from "@/wire/chatId";
import { formatNumber } from "@/wire/numbers";
import { openWorld } from "../harness";
import { frontScreen, register } from "../steps/accounts";
import { leaveChat, leaveProfile, messageRow, messageRows, openChat, write } from "../steps/chats";
import { addFriend, contactRow, openContacts } from "../steps/friends";
import { chooseAction } from "../steps/messageActions";

test("a text is forwarded to two contacts of one name, and one's card is added by the other", async () => {
  const world = await openWorld();
  const [ada, ben] = await Promise.all([
    world.phone("phone-a", { theme: "light", size: "small" }),
    world.phone("phone-b"),
  ]);
  const [adasNumber, bensNumber] = await Promise.all([register(ada, "Ada"), register(ben, "Ben")]);
  const cleo = await openChatter(world.server, "Cleo");
  await addFriend(ada, { name: "Sam", number: cleo.userNumber }, { askBack: false });
  await addFriend(ada, { name: "Sam", number: bensNumber });
  // Ben hasn't saved Ada under a name here, so he finds her chat by her formatted number.
  await openChat(ben, formatNumber(adasNumber));
  await write(ben, "Platform 4");
  await openChat(ada, "Sam");
  await messageRow(ada, "Platform 4").waitFor();
  // Ben is offline while the text is forwarded. Once he is back, he must hold it twice: his own
  // and the forwarded one.
  await ben.cutNetwork();

  await chooseAction(ada, "Platform 4", "Forward");
  const picker = ada.page.getByTestId("modal_ShareMediaModal");
  // The name can't tell the two rows apart, but the chat's ID can, as it is made from Ada's number
  // and the contact's.
  const rowOf = (number: string) =>
    picker.getByTestId(`shareMediaComponent_${createChatID(adasNumber, number)}`).last();
  await rowOf(cleo.userNumber).click();
  await expect.poll(() => rowOf(cleo.userNumber).getAttribute("aria-pressed")).toBe("true");
  await expect.poll(() => rowOf(bensNumber).getAttribute("aria-pressed")).toBe("false");
  await rowOf(bensNumber).click();
  const chosen = picker.getByRole("button", { name: "Remove Sam" });
  await expect.poll(() => chosen.count()).toBe(2);
  // The next one comes where the first was, and isn't meant.
  await chosen.first().dblclick();
  await expect.poll(() => chosen.count()).toBe(1);
  // Cleo was chosen first, so hers was the entry just removed. Choosing her again brings the count
  // back to two.
  await rowOf(cleo.userNumber).click();
  await expect.poll(() => chosen.count()).toBe(2);
  await ada.tap("Send separately");
  await picker.waitFor({ state: "detached" });

  const cleosChat = createChatID(adasNumber, cleo.userNumber);
  await eventually(() => cleo.dbService.getMessagebyChatId(cleosChat)).toContainEqual(
    expect.objectContaining({ content: "Platform 4" }),
  );
  await ben.restoreNetwork();
  await eventually(() => messageRows(ben).filter({ hasText: "Platform 4" }).count()).toBe(2);

  // Cards with invented numbers would otherwise use up what the server lets a phone ask for.
  const asked: string[] = [];
  // Collects Ben's lookups of Cleo's number. The listener has to be in place before the card is
  // sent, or an early request would go unseen.
  ben.page.on("request", (request) => {
    if (request.url().endsWith(`friendNumber=${cleo.userNumber}`)) asked.push(request.url());
  });
  await ada.tap("Attach");
  await ada.page.getByText("Contact", { exact: true }).click();
  await ada.page.getByTestId("shareContactModal").getByRole("button", { name: /Sam/ }).click();
  await ada.page.getByTestId("shareContactModal").waitFor({ state: "detached" });
  await ada.tap("Send");

  const card = messageRow(ben, formatNumber(cleo.userNumber));
  await card.getByText("Cleo").waitFor();
  await card.getByRole("button", { name: "Add to contacts" }).click();
  const saving = frontScreen(ben, "searchByYarvoNumber").getByRole("button", { name: "Save" });
  await saving.waitFor();
  // Checked before "Save" is pressed: up to here, showing the card and opening the form must not
  // have asked the server about the number.
  expect(asked).toEqual([]);
  await saving.click();
  await frontScreen(ben, "searchByYarvoNumber").waitFor({ state: "detached" });
  await card.getByText("Cleo").click();
  await frontScreen(ben, "chatViewDetails").getByRole("heading", { name: "Cleo" }).waitFor();
  await leaveProfile(ben);
  await leaveChat(ben);
  await openContacts(ben);
  await contactRow(ben, { name: "Cleo", number: cleo.userNumber }).getByText("Cleo").waitFor();
});
