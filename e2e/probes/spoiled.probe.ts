import { device } from "@/device";
import { groupActions } from "@/groups/actions";
import { createChatID } from "@/messaging/friends/lookup";
import { sendMedia } from "@/messaging/media/send";
import { sendText } from "@/messaging/send/text";
import { fromHex } from "@/wire/bytes";
import { EMsgTypes } from "@/wire/enums";
import { hasTrait, typesWith } from "@/wire/messageTypes";

const SPOILED = ["{}", "[]", "null", '"x"', '{"text":[1]}'];

/** As a friend's app may send them: each type that travels without a file, and a reply that quotes it. */
export async function sendSpoiled(to: string): Promise<void> {
  for (const type of typesWith("content").filter((it) => !hasTrait(it, "uploaded"))) {
    for (const text of SPOILED) {
      const { message } = await sendText({ to, text, type });
      await sendText({ to, text: type, metaData: { replyingTo: message.created } });
    }
  }
}

/** Letters that change their direction, for which a browser takes longest. */
const ENDLESS = "aא".repeat(14_000);

/** With a reply to each, which says its type. */
export async function sendEndless(to: string): Promise<void> {
  const link = JSON.stringify({ groupName: "Large", inviteLink: ENDLESS });
  for (const [type, text] of [
    [EMsgTypes.text, ENDLESS],
    [EMsgTypes.groupLink, link],
  ] as const) {
    const { message } = await sendText({ to, text, type });
    await sendText({ to, text: `To ${type}`, metaData: { replyingTo: message.created } });
  }
}

/** Much for a phone to draw, in few bytes. */
async function drawBlank(side: number, type = "image/png"): Promise<Blob> {
  const canvas = new OffscreenCanvas(side, side);
  canvas.getContext("2d")?.fillRect(0, 0, 1, 1);
  return canvas.convertToBlob({ type });
}

const inHex = (value: number) => value.toString(16).padStart(8, "0");

/** A browser that is asked for the size of this one says a sixtieth, since a note in it does. */
async function drawBelittled(side: number): Promise<Blob> {
  const jpeg = await drawBlank(side, "image/jpeg");
  const resolution = `011a0005000000010000003e011b0005000000010000003e0128000300000001000200008769000400000001${inHex(70)}`;
  const shown = inHex(side / 60);
  const size = `0002a002000400000001${shown}a003000400000001${shown}${inHex(0)}`;
  const note = `4d4d002a000000080004${resolution}${inHex(0)}${inHex(72 * 60)}${inHex(1)}${size}`;
  return new Blob([jpeg.slice(0, 2), fromHex(`ffe1006c457869660000${note}`), jpeg.slice(2)]);
}

/** As a photo, in an album, and as the pictures of new groups. */
export async function sendHuge(to: string): Promise<void> {
  const chatId = createChatID(to);
  const [photo, portrait] = await Promise.all([drawBlank(6000), drawBelittled(3000)]);
  await sendMedia({ chatId, type: EMsgTypes.image, paths: [photo] });
  await sendMedia({ chatId, type: EMsgTypes.multiImages, paths: [photo, photo] });
  const groups = { Large: portrait, Larger: photo, Cut: photo.slice(0, photo.size / 2) };
  const path = `${device.files.folders.cache}/portrait.png`;
  for (const [name, picture] of Object.entries(groups)) {
    await device.files.write(path, picture);
    const { groupId } = await groupActions.create({ name, members: [to] });
    await groupActions.setPicture(groupId, { path, mime: "image/png" });
  }
}
