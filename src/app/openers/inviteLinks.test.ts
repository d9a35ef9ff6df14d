import { ok } from "@testing/phones/accounts";
import { openMessenger, openServer } from "@testing/phones/messenger";
import { expect, test } from "vitest";
import type { InviteCardProps } from "@/contacts/invite/inviteCard";
import { createChatID } from "@/wire/chatId";

/** Ben follows Ada's links. */
async function invitation() {
  const server = await openServer();
  const ada = await openMessenger(server, "Ada");
  const ben = await openMessenger(server, "Ben", {
    load: async () => ({
      ...(await import("./inviteLinks")),
      ...(await import("@/core/alerts")),
      ...(await import("@/services/links/invitations")),
    }),
  });
  ben.listenForInvitations();
  const cards: InviteCardProps[] = [];
  ben.subscribeTo(ben.EListners.modalUpdates, ({ props }) => {
    if (props) cards.push(props as InviteCardProps);
  });
  const chatId = createChatID(ada.userNumber, ben.userNumber);
  const rowsOf = async (phone: typeof ada) =>
    (await phone.dbService.getConversationsFirstChunk(chatId)).data.map(({ type }) => type);
  return { ada, ben, cards, chatId, rowsOf };
}

test("a link from outside adds the contact at once, with a banner on each side", async () => {
  const { ada, ben, cards, rowsOf } = await invitation();
  await ben.getURLData(await ok(ada.apiService.createShareURL()));
  await expect
    .poll(() => cards)
    .toMatchObject([{ isFromQrScreen: false, params: { userName: "Ada" } }]);
  expect(await rowsOf(ben)).toEqual(["sentYouInvitationLink"]);
  await expect.poll(() => rowsOf(ada)).toEqual(["addedByInviteLink"]);
});

test("a scanned code asks first, and two taps add once", async () => {
  const { ada, ben, cards, chatId, rowsOf } = await invitation();
  await ben.getURLData(await ok(ada.apiService.createQRLink()), true);
  await expect.poll(() => cards).toMatchObject([{ isFromQrScreen: true }]);
  expect(await ben.dbService.getConversationsbyId(chatId)).toBeFalsy();

  for (const card of [...cards, ...cards]) card.onPress({ status: "OK", data: { openChat: true } });
  await expect.poll(() => rowsOf(ada)).toEqual(["addedByQRCode"]);
  expect(await rowsOf(ben)).toEqual(["sentYouQRCode"]);
});
