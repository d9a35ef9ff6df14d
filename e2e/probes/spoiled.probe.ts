import { device } from "@/device";
import { groupActions } from "@/groups/actions";
import { createChatID } from "@/messaging/friends/lookup";
import { sendMedia } from "@/messaging/media/send";
import { sendText } from "@/messaging/send/text";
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

/** Much for a phone to draw, in few bytes. */
async function drawBlank(side: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(side, side);
  canvas.getContext("2d")?.fillRect(0, 0, 1, 1);
  return canvas.convertToBlob();
}

/** As a photo, in an album, and as the pictures of new groups. */
export async function sendHuge(to: string): Promise<void> {
  const chatId = createChatID(to);
  const [photo, portrait] = await Promise.all([drawBlank(6000), drawBlank(3000)]);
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
