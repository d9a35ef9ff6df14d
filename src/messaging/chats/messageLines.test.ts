/*
 * Checks the lines that stand for messages: `generateMessage` for a group's row, which looks
 * people up in the database, and `getMediaType` for a one-to-one chat, which is handed the name.
 */
import { FRIEND, ME, OTHER, withFreshDatabase } from "@testing/database";
import { beforeEach, expect, it } from "vitest";
import { dbService } from "@/db";
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { messageFrom } from "@/wire/records/message";
import { getMediaType } from "./lines";
import { generateMessage } from "./messageLines";

withFreshDatabase();

beforeEach(async () => {
  // Both flags are needed for a saved name to show. So `FRIEND` appears as "Mum", while `OTHER`
  // appears by the alias "Olaf" and never as "x".
  const mutual = { secretKey: "", isInMyContacts: true, imHisFriend: true };
  await dbService.addFriend({ ...mutual, userNumber: FRIEND, userName: "Mum", userAlias: "Ann" });
  await dbService.addFriend({ secretKey: "", userNumber: OTHER, userName: "x", userAlias: "Olaf" });
});

// The same sender and receiver in `REMOVE_USER` means leaving. Without a sender, a sticker keeps
// its bare words, but an accepted call has no line of its own and gives null.
it.each([
  [EMsgTypes.image, FRIEND, undefined, "Mum: Photo"],
  [EMsgTypes.text, OTHER, undefined, "Olaf: Sent a message"],
  [EMsgTypes.text, ME, undefined, "You: Sent a message"],
  [EGroupTypes.REMOVE_USER, OTHER, OTHER, "Olaf left the group"],
  [EGroupTypes.REMOVE_USER, FRIEND, ME, "Mum removed you"],
  [EGroupTypes.ADD_USER, OTHER, ME, "Olaf added you"],
  [EGroupTypes.ADD_USER, ME, FRIEND, "You added Mum"],
  [EMsgTypes.sticker, undefined, undefined, "Sticker"],
  [EMsgTypes.acceptedCall, undefined, undefined, null],
])("sums up a group's %s from %s about %s", async (type, sender, receiver, line) => {
  const metaData = { sender, receiver };
  const message = messageFrom({ type, user: sender, isMine: sender === ME, metaData });
  expect(await generateMessage(message)).toBe(line);
});

// A missed call tells its kind in the content, in the entry under `logData`, or by the plain
// English line.
it.each([
  [EMsgTypes.text, "private words", "Sent a message"],
  [EMsgTypes.missedCall, '{"isAudioCall":1}', "Missed voice call"],
  [EMsgTypes.missedCall, '{"logData":{"isAudioCall":true}}', "Missed voice call"],
  [EMsgTypes.missedCall, "Missed Audio Call", "Missed voice call"],
  [EMsgTypes.missedCall, "Missed Video Call", "Missed video call"],
  [EMsgTypes.sentYouQRCode, "", "Mum shared their QR code with you"],
])("announces a %s holding %j", (type, content, line) => {
  expect(getMediaType({ type }, content, "Mum")).toBe(line);
});
