/*
 * Checks the menus of this folder from outside: the context menu's contents and order, what
 * forwarding hands over, which attachments a place offers, and the answer of an unanswered sheet.
 * Messages are built from a few fields by messageFrom, which fills in the rest. Modals and sheets
 * are observed through recorded outputs and events, so no screen is needed.
 */
import { watchOutputs } from "@testing/outputs";
import { expect, test } from "vitest";
import { EListners } from "@/core/channels";
import { subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { supportTeam } from "@/core/state/supportTeam";
import { createChatID } from "@/wire/chatId";
import { messageFrom } from "@/wire/records/message";
import { getActionSheetMethod } from "../uncalled";
import { attachmentsFor } from "./attachments";
import { getContextMenuActions } from "./contextMenu";
import { deleteChatOptionsActionSheet } from "./erasing";
import { setForwardMessage } from "./messageActions";

/**
 * The clock only moves on between this and the check: 24.9 hours leave six minutes before the
 * limit, and 25 can only get older.
 */
const hoursAgo = (hours: number) => String(Date.now() - hours * 3_600_000);
const ME = "123456789";
const ownText = { type: "text", isMine: true, isMsgSent: true, user: ME, conversationId: "group" };
/**
 * At 50 hours only the exemption for unsent messages can still offer "edit". It needs a sentTime
 * of null, which messageFrom has to supply here.
 */
const unsent = { ...ownText, isMsgSent: false, created: hoursAgo(50) };
const ownPicture = { type: "image", isMine: true, created: hoursAgo(1), isMediaUploaded: true };

test.each([
  ["text", { ...ownText, created: hoursAgo(24.9) }, "copy edit reply info erase [select]"],
  ["text", { ...ownText, created: hoursAgo(25) }, "copy reply info erase [select]"],
  ["text", unsent, "copy edit reply info erase [select]"],
  ["text", { ...unsent, conversationId: createChatID(ME, ME) }, "copy reply info erase [select]"],
  ["text", { ...unsent, sentTime: 1 }, "copy reply info erase [select]"],
  ["text", { type: "text", allowDownload: true }, "copy reply erase [select report]"],
  ["others", { type: "sticker", allowDownload: true }, "reply forward erase [select report]"],
  [
    "others",
    { ...ownPicture, content: '{"path":"a","text":"hi"}' },
    "reply edit info erase [select]",
  ],
  [
    "others",
    { ...ownPicture, messageType: "bubble", allowDownload: true },
    "reply info erase [select]",
  ],
  ["deletedMessage", { ...ownText, metaData: { allowDownload: true } }, "forward erase [select]"],
] as const)("the %s menu of %o", (kind, fields, expected) => {
  // Flattens a menu into one line with the submenu in brackets, so a single comparison covers
  // order as well as presence.
  const keys = getContextMenuActions(kind, messageFrom(fields)).map((item) =>
    "menuItems" in item
      ? `[${item.menuItems.map(({ actionKey }) => actionKey).join(" ")}]`
      : item.actionKey,
  );
  expect(keys.join(" ")).toBe(expected);
});

test("the support team is offered a translation only where there is somebody to make it", () => {
  const offers = () => JSON.stringify(getContextMenuActions("text", messageFrom({ type: "text" })));
  globalState.currentUser = "100000001";
  supportTeam.set("100000001");
  // Three states in turn: a team member without a translator, one with it, and a translator
  // without membership. Only the middle one may offer the action.
  expect(offers()).not.toContain("translate");
  prefs.HAS_TRANSLATOR.set(true);
  expect(offers()).toContain("translate");
  supportTeam.set("");
  expect(offers()).not.toContain("translate");
});

test.each([
  [
    { type: "voice", content: "1.mp3", metaData: { isVoiceAltered: true } },
    [
      {
        fileType: "document",
        fileName: "",
        filePath: "file:///documents/Yarvo/1.mp3",
        wasVoiceNote: true,
        isVoiceAltered: true,
      },
    ],
  ],
  [
    { type: "document", content: "1.pdf", imageMetaData: { fileName: "CV.pdf" } },
    [{ fileName: "CV.pdf" }],
  ],
  [{ type: "image", content: '{"path":"../DEBUG_LOGS.txt"}' }, undefined],
  [{ type: "text", content: "1.mp3" }, undefined],
])("forwarding %o offers %o", async (fields, data) => {
  // Watching starts before the call, so that the modal it opens is recorded.
  const { modals } = await watchOutputs();
  setForwardMessage(messageFrom({ ...fields, conversationId: "chat" }));
  // Only the named properties are compared, which is why the document's row can list just its file
  // name. The number of modals must still match, so an empty list means that none was opened.
  expect(modals).toMatchObject(data ? [{ props: { data, fromChat: "chat" } }] : []);
});

test.each([
  ["shareContact", "normal", false, true],
  ["shareContact", "bubble", false, false],
  ["shareContact", "post", false, false],
  ["fadeMode", "bubble", true, true],
  ["fadeMode", "normal", true, false],
] as const)("%s in a %s chat (note to self: %s): %s", (method, kind, isSelf, isOffered) => {
  // In a normal chat "shareContact" is row 3, and in a fading note "fadeMode" is row 7. A method
  // that isn't offered gives -1, for which null is expected.
  const row = attachmentsFor(kind, isSelf).findIndex((offered) => offered.method === method);
  expect(getActionSheetMethod(row, kind, isSelf)).toBe(isOffered ? method : null);
});

test("whoever leaves the question without an answer erases nothing", async () => {
  // Plays a person who closes each sheet at once. It has to listen before the question is asked,
  // or the promise would never settle.
  const leave = subscribeTo(EListners.actionSheetShowHide, (sheet) => sheet.onActionSheetClose?.());
  expect(await deleteChatOptionsActionSheet("For whom?")).toBe("CANCEL");
  leave();
});
