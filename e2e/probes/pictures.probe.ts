import { beginCall, endCall, forgetEndedCall, runningCall } from "@/calls/lifecycle";
import { currentUserNumber } from "@/core/account";
import { dbService } from "@/db";
import { device } from "@/device";
import { type MediaToSend, sendMedia } from "@/messaging/media/send";
import { addEditMessage } from "@/messaging/send/edit";
import { makeStill } from "@/ui/chat/bubbles/pictures/stills";
import { createChatID } from "@/wire/chatId";

type Details = Omit<MediaToSend, "chatId" | "paths">;

const SIZE = { width: 1200, height: 1600 };

async function send(to: string, files: readonly Blob[], details: Details): Promise<string> {
  const paths = files.map(() => `${device.files.folders.cache}/${crypto.randomUUID()}`);
  await Promise.all(files.map((file, index) => device.files.write(paths[index] ?? "", file)));
  const chatId = createChatID(currentUserNumber(), to);
  const { message } = await sendMedia({ chatId, paths, imageMetaData: SIZE, ...details });
  await device.files.deleteLocalFiles(paths);
  return message.created;
}

function paint(color: string): Promise<Blob> {
  const canvas = new OffscreenCanvas(SIZE.width, SIZE.height);
  const context = canvas.getContext("2d");
  if (context) context.fillStyle = color;
  context?.fillRect(0, 0, SIZE.width, SIZE.height);
  return canvas.convertToBlob({ type: "image/jpeg" });
}

/** One plain picture of each colour. Resolves with the message's id. */
export async function sendPictures(to: string, colors: string[], details: Details) {
  return send(to, await Promise.all(colors.map(paint)), details);
}

export function sendFiles(to: string, base64s: string[], details: Details) {
  const bytesOf = (base64: string) => Uint8Array.from(atob(base64), (sign) => sign.charCodeAt(0));
  const files = base64s.map((base64) => new Blob([bytesOf(base64)]));
  return send(to, files, details);
}

export async function editCaption(to: string, created: string, text: string): Promise<void> {
  const account = currentUserNumber();
  const key = { conversationId: createChatID(account, to), created };
  const message = await dbService.getMessagebyCreated(key, account);
  if (message) await addEditMessage(message, text);
}

/** The files of messages that the phone holds, with their stills and working copies. */
export async function storedFiles(): Promise<string[]> {
  const { documents, cache } = device.files.folders;
  const folders = [`${documents}/Yarvo`, `${documents}/YarvoThumbs`, cache];
  const lists = await Promise.all(folders.map((folder) => device.files.list(folder)));
  const files = lists.flat().filter(({ isDirectory }) => !isDirectory);
  return files.map(({ path }) => path).filter((path) => !path.endsWith("/YARVO_GARBAGE.txt"));
}

/** As after a restore that left them behind. */
export const loseFiles = async () => device.files.deleteLocalFiles(await storedFiles());

/** As if the friend had never brought their app up to date. */
export async function giveOldApp(userNumber: string, appVersion: string): Promise<void> {
  await dbService.updateFriend({ userNumber, appVersion });
}

/** Lets removals hang, as with a great many files. */
export function holdRemovals(): void {
  device.files.removeFiles = () => new Promise(() => {});
}

/** Its file goes just as the still is begun. */
export async function eraseUnderStill(): Promise<void> {
  const { files } = device;
  const path = `${files.folders.documents}/Yarvo/erased.jpg`;
  await files.write(path, await paint("gray"));
  const { read } = files;
  files.read = async (wanted) => {
    const file = await read(wanted);
    await files.remove(path);
    return file;
  };
  await makeStill("photo", path);
  files.read = read;
}

/** Its file goes just as the player opens it. */
export async function eraseUnderPlayer(): Promise<void> {
  const { files } = device;
  const path = `${files.folders.documents}/Yarvo/erased.mp4`;
  await files.write(path, await paint("gray"));
  const { createObjectURL } = URL;
  URL.createObjectURL = (file) => {
    void files.remove(path);
    return createObjectURL(file);
  };
  await makeStill("video", path);
  URL.createObjectURL = createObjectURL;
}

/** Somebody calls, and the call's window covers all else until `stopRinging`. */
function ring(): void {
  const person = { userNumber: "999999999", userName: "Zed", imageUrl: "" };
  beginCall({ person, path: "script", isAudio: true, incomingId: "7" });
}

/** In one turn, so that the call is there before the file has loaded. */
export function openAsItRings(created: string): void {
  document.querySelector<HTMLElement>(`[data-testid=message_${created}] button`)?.click();
  ring();
}

/** As soon as the viewer shows what it holds. */
export async function ringOnceSeen(): Promise<void> {
  const isSeen = () =>
    document
      .querySelector("[data-testid=mediaViewer] :is(img, video)")
      ?.checkVisibility({ visibilityProperty: true });
  while (!isSeen()) await new Promise(requestAnimationFrame);
  ring();
}

export function stopRinging(): void {
  endCall(runningCall()?.key ?? 0, "finished");
  forgetEndedCall();
}

const uploadWords: string[] = [];

/** What an own picture says of its way up, from now on. */
export function followUpload(): void {
  const observer = new MutationObserver(() => {
    const words = document.querySelector("[data-testid=uploadOverlay]")?.textContent;
    if (words && words !== uploadWords.at(-1)) uploadWords.push(words);
  });
  observer.observe(document.body, { childList: true, characterData: true, subtree: true });
}

export const saidOfUpload = () => uploadWords;
