/*
 * Fills a chat with image messages by writing straight to the page's files and database, so that
 * no picture has to be sent. One painted JPEG is written again under a new name for each message,
 * which gives every message a file of its own. A count of the images drawn from blobs then tells
 * whether the list shows any.
 */
import { createChatID } from "@/wire/chatId";

export { addContact, countPassed, endWatching, openChatWith, watchScrolling } from "../chat/probe";

const SIZE = { width: 1600, height: 1200 };
const SHAPES = 3000;
const MINUTE = 60_000;

/** Busy enough to cost a decoder what a photo does. */
function paint(): Promise<Blob> {
  const canvas = new OffscreenCanvas(SIZE.width, SIZE.height);
  const context = canvas.getContext("2d");
  // The factors scatter the rectangles: shape 5 lands at x = 1945 % 1600 = 345. Lightness runs
  // from 30 to 69 %. Without a context the loop is skipped and the picture stays blank.
  for (let shape = 0; context && shape < SHAPES; shape++) {
    context.fillStyle = `hsl(${shape * 47} 60% ${30 + (shape % 40)}%)`;
    context.fillRect((shape * 389) % SIZE.width, (shape * 233) % SIZE.height, 90, 70);
  }
  return canvas.convertToBlob({ type: "image/jpeg", quality: 0.8 });
}

/** A chat of photos that have never been on screen, each a file of its own. */
export async function seedPictures(partner: string, count: number): Promise<void> {
  const { currentUserNumber } = await import("@/core/account");
  const { dbService } = await import("@/db");
  const { device } = await import("@/device");
  const me = currentUserNumber();
  const chatId = createChatID(me, partner);
  const [photo, now] = [await paint(), Date.now()];
  await dbService.addConversation({ chatId, chatContainIDs: [me, partner], updated: now });
  for (let index = 0; index < count; index++) {
    // Oldest first, a minute apart: with a count of 560, the first lies 560 minutes back and the
    // last one minute. The value names the file too, so it has to differ for each message.
    const created = String(now - (count - index) * MINUTE);
    // Two of every five are mine: indexes 0 and 1, then 5 and 6.
    const isMine = index % 5 < 2;
    await device.files.write(`/documents/Yarvo/${created}.jpg`, photo);
    await dbService.addMessage({
      conversationId: chatId,
      created,
      time: created,
      type: "image",
      content: { path: `Yarvo/${created}.jpg`, text: index % 4 === 0 ? "From the roof" : "" },
      imageMetaData: SIZE,
      metaData: { allowDownload: true },
      user: isMine ? me : partner,
      isMine,
      isMsgSent: isMine,
      isMediaUploaded: isMine,
      isMediaDownloaded: !isMine,
      renderTime: true,
    });
  }
}

export const drawnPictures = () => document.querySelectorAll("[role=log] img[src^='blob:']").length;
