/*
 * Checks a group's chat through real sessions: which foot is shown, who may react, what a refusal
 * says, and when a group that ends takes its page along. The tests change the session's state or
 * the stored row, then ask the kind or poll the watched outputs, since alerts and moves may come
 * later.
 */
import { ME, withFreshDatabase } from "@testing/database";
import { GROUP, own } from "@testing/messages";
import { watchOutputs } from "@testing/outputs";
import { expect, onTestFinished, test, vi } from "vitest";
import { onChatChange } from "@/core/chats/chatChanges";
import { corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { sendPreviewedPhotos } from "@/ui/chat/preview/sendToChat";
import { EMsgTypes, WHOCANPOSTINGROUP } from "@/wire/enums";
import { toChatDetails } from "@/wire/records/conversation";
import { messageFrom } from "@/wire/records/message";
import { createGroupSession } from "./kind";

withFreshDatabase();

/**
 * ME is the only member and admin here, so a session made from it may write until a test replaces
 * `chat`.
 */
const groupDetail = toChatDetails({ chatId: GROUP, admin: [ME], chatContainIDs: [ME] });

test("a message can be changed while a card waits to be sent", () => {
  const { kind, get, set, edit } = createGroupSession({ groupDetail, messages: [] });
  set({ pendingContact: {} });
  // `pendingContact` stays set all along, so the face turns on `editing` alone.
  edit(messageFrom(own(0)));
  expect(kind.footerFace(get())).toBe("composer");
  edit(null);
  expect(kind.footerFace(get())).toBe("contactCard");
});

test("reactions are offered to all members, and to nobody who has left", () => {
  const { kind, get, set } = createGroupSession({ groupDetail, messages: [] });
  const isOffered = () => kind.takesChange(get(), EMsgTypes.reaction, [messageFrom(own(0))]);
  // ME stays in `chatContainIDs` and loses only the right to post, which shows that reactions hang
  // on membership.
  set({ chat: { ...groupDetail, admin: [], whoCanPost: WHOCANPOSTINGROUP.ADMIN_ONLY } });
  expect(isOffered()).toBe(true);
  set({ chat: { ...groupDetail, chatContainIDs: [], leftUsers: [ME] } });
  expect(isOffered()).toBe(false);
});

test("a text that was refused because only admins write now stays so, and “Try again” says why", async () => {
  const { alerts } = await watchOutputs();
  const session = createGroupSession({ groupDetail, messages: [] });
  session.set({ chat: { ...groupDetail, admin: [], whoCanPost: WHOCANPOSTINGROUP.ADMIN_ONLY } });
  await session.resend(messageFrom(own(0)));
  await expect.poll(alerts).toEqual([translateText("ONLY_ADMINS_CAN_SEND_MESSAGE")]);
});

test("photos that were taken before only admins could write stay in their preview, which says why", async () => {
  const { alerts } = await watchOutputs();
  const session = createGroupSession({ groupDetail, messages: [] });
  const image = [{ file: new Blob(["view"]), width: 1, height: 1, text: "The only copy" }];
  const choices = { allowDownload: true, viewOnce: false, bubbleDuration: 0 };
  const sending = { ...choices, compressionQuality: "COMPRESSED", metaCompression: null } as const;
  session.set({ chat: { ...groupDetail, admin: [], whoCanPost: WHOCANPOSTINGROUP.ADMIN_ONLY } });
  expect(await sendPreviewedPhotos(session, { ...sending, image })).toBe(false);
  // Only the opening words are compared, which ties the test to the English texts.
  await expect.poll(alerts).toEqual([expect.stringMatching(/^Only admins/)]);
});

async function openStored() {
  const { moves } = await watchOutputs();
  await dbService.addConversation({ chatId: GROUP, isGroup: true, chatContainIDs: [ME] });
  const session = createGroupSession({ groupDetail, messages: [] });
  // `whileOpen` returns the way to stop listening; without it the session could go on hearing
  // changes in later tests.
  onTestFinished(session.kind.whileOpen(session));
  return { moves, session };
}

test("a group that ends takes its own page along, also after a look into a member's chat", async () => {
  const { moves } = await openStored();
  // On a page of the group no chat is the current one, and `leaveIfGone` counts that as being in
  // the group.
  globalState.currentChat = "";
  await corvelService.deleteSingleChat({ chatId: GROUP });
  await expect.poll(() => moves).toEqual([{ type: "poptotop" }]);
});

test("a group that ends takes nobody out of the chat that lies over it", async () => {
  const { moves, session } = await openStored();
  globalState.currentChat = "a member's";
  // Hears of the same change as the session. Waiting for it gives the empty `moves` below a
  // meaning: the end was announced, and still nobody was moved.
  const hear = vi.fn();
  onChatChange(GROUP, hear);
  await corvelService.deleteSingleChat({ chatId: GROUP });
  await expect.poll(() => hear).toHaveBeenCalled();
  // The session has asked before.
  expect(await dbService.getConversationsbyId(GROUP)).toBeNull();
  expect(moves).toEqual([]);

  globalState.currentChat = GROUP;
  // No new change is needed: coming to the front asks for the row again, and now the group is the
  // current chat.
  session.kind.whileInFront(session);
  await expect.poll(() => moves).toEqual([{ type: "poptotop" }]);
});
