/** Runs in the page. It calls what the screens' controls call, while the real chat is on screen. */
import { requireCurrentUser } from "@/core/account";
import { whenChatsMayShow } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { subscribeTo } from "@/core/events";
import { pathFinder } from "@/core/media/mediaPaths";
import { admitOwner } from "@/core/ownerHere";
import { isSocketConnected } from "@/core/state/socket";
import { typed } from "@/core/typed";
import { dbService } from "@/db";
import { readRows } from "@/db/engine/execute";
import { device } from "@/device";
import { linkDevice } from "@/devicelink/phone";
import { groupActions } from "@/groups/actions";
import { createGroupSession } from "@/groups/screens/chat/kind";
import { groupStanding } from "@/groups/standing";
import { eraseChatForEveryone, eraseChatForMe } from "@/messaging/control/chats/erasing";
import { mediaEngine } from "@/messaging/engines";
import { downloadMedia, mediaStateOf } from "@/messaging/media";
import { sendMedia } from "@/messaging/media/send";
import { openChat } from "@/services/chat/opening";
import { openGroupChat } from "@/services/uncalled";
import { replyingToOf } from "@/ui/chat/bubbles/quote/quotedMessages";
import { createPairSession } from "@/ui/chat/pair/kind";
import { onReaction } from "@/ui/chat/reactions/react";
import { sendFile } from "@/ui/chat/session/sending";
import type { ChatSession } from "@/ui/chat/session/types";
import { shellPorts } from "@/ui/shell/ports";
import { partnerInChat } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { hasTrait } from "@/wire/messageTypes";
import {
  type MessageRecord,
  mediaPathsOf,
  messageFrom,
  visualContentOf,
} from "@/wire/records/message";
import type { ReactionKey } from "@/wire/records/reactions";
import { type Held, type History, labelOf } from "./model";

/**
 * Both names serve as property keys, on session.kind for a message and on the table in eraseChat
 * for a chat, so a new reach needs an entry in each.
 */
export type Reach = "eraseForMe" | "eraseForEveryone";

/**
 * The canvas is drawn at this size, and the same object goes out as the picture's metadata, so the
 * two can't disagree.
 */
const PICTURE = { width: 600, height: 600 };
/**
 * One call of crypto.getRandomValues fills at most 65,536 bytes and throws beyond that, so a
 * longer note would need several calls.
 */
const VOICE_NOTE_BYTES = 50_000;

/** The screen keeps its session to itself, so this makes a twin from the same parameters. */
async function open(chatId: string): Promise<ChatSession> {
  let session: ChatSession | undefined;
  // The parameters pass by in the push request, so the listener must stand before the chat is
  // opened. Requests of another type, or without parameters, leave the session as it was.
  const stop = subscribeTo(EListners.navigationListner, (request) => {
    if (request.type !== "push" || !request.params) return;
    if (request.routeName === "chat") session = createPairSession(request.params);
    if (request.routeName === "groupChat") session = createGroupSession(request.params);
  });
  // A chat without a partner is taken for a group. The same test picks the erasing functions in
  // eraseChat.
  const partner = partnerInChat(chatId, requireCurrentUser());
  await (partner ? openChat(chatId, { userNumber: partner }) : openGroupChat(chatId));
  stop();
  // The push must have come by the time the opening resolves. A push that came later would find
  // the listener stopped, and end up here too.
  if (!session) throw new Error("The chat didn't open");
  return session;
}

/** False when the message has gone since it was chosen. */
async function onMessage(
  { chatId, created, author }: Held,
  act: (session: ChatSession, message: MessageRecord) => Promise<unknown>,
): Promise<boolean> {
  // The chat is opened before the message is read, so the row that the action gets is no older
  // than the opening.
  const session = await open(chatId);
  // A message is found by its chat, its time of creation and its author together, the three fields
  // that heldOf copies out of a row.
  const key = { conversationId: chatId, created, user: author };
  const message = await dbService.getMessagebyCreated(key);
  // A row without content counts as gone, just like a missing row. In that case the action isn't
  // called.
  if (!message?.content) return false;
  await act(session, message);
  return true;
}

/** Links the device that shows the code. */
export function readCode(code: string): Promise<void> {
  // The first of the two events settles the promise, and whatever comes after it changes nothing.
  // Both listeners stand before linkDevice is called, so that an early answer isn't missed.
  return new Promise((resolve, reject) => {
    subscribeTo(EListners.dataTransferCompleted, () => resolve());
    subscribeTo(EListners.syncFailed, ({ reason }) => reject(new Error(reason)));
    admitOwner(requireCurrentUser(), typed("the PIN"));
    linkDevice(code);
  });
}

/**
 * This resolves with true or throws. In onMessage false means that the message has gone, so a
 * refusal must not look like that.
 */
export async function write(chatId: string, text: string): Promise<boolean> {
  if (!(await (await open(chatId)).send(text))) throw new Error(`"${text}" was refused`);
  return true;
}

export const answer = (held: Held, text: string) =>
  onMessage(held, async (session, message) => {
    // The message to answer is set on the session, and send gets the text alone. Both calls must
    // therefore go to the same session, in this order.
    session.reply(message);
    if (!(await session.send(text))) throw new Error(`"${text}" was refused`);
  });

/** Sends a file of noise, which takes a moment to travel, with the caption once more behind its last byte. */
export async function sendPicture(chatId: string, text: string): Promise<boolean> {
  await open(chatId);
  const noise = new ImageData(PICTURE.width, PICTURE.height);
  // The keys run over each byte, four to a pixel, which makes 1,440,000 of them. The array rounds
  // and clamps, so a draw of 255.8 is stored as 255. Noise hardly compresses, which keeps the file
  // large.
  for (const at of noise.data.keys()) noise.data[at] = Math.random() * 256;
  const canvas = new OffscreenCanvas(PICTURE.width, PICTURE.height);
  canvas.getContext("2d")?.putImageData(noise, 0, 0);
  // The caption is the file's name, so pictures with different captions don't overwrite each other
  // in the cache.
  const path = `${device.files.folders.cache}/${text}`;
  await device.files.write(
    path,
    new Blob([await canvas.convertToBlob({ type: "image/jpeg" }), text]),
  );
  await sendMedia({ chatId, type: EMsgTypes.image, paths: [path], text, imageMetaData: PICTURE });
  return true;
}

/** It has no words, so its label travels in place of its length. */
export async function sendVoiceNote(chatId: string, label: string): Promise<boolean> {
  const session = await open(chatId);
  const noise = crypto.getRandomValues(new Uint8Array(VOICE_NOTE_BYTES));
  const note = { type: EMsgTypes.voice, paths: [new Blob([noise, label])] } as const;
  // textOf reads the label back from voiceDuration, and faultOfFile looks for it behind the noise.
  // Both places need the same label.
  if (await sendFile(session, { ...note, imageMetaData: { voiceDuration: label } })) return true;
  throw new Error(`The voice note "${label}" was refused`);
}

/** The newest picture of the other chats that is on the phone, with a caption of its own. */
export async function forwardPicture(chatId: string, text: string): Promise<boolean> {
  await open(chatId);
  // Erased pictures have no content and are left out here. The newest come first, so the search
  // below stops at the latest one that is ready.
  const rows = await readRows(
    "SELECT * FROM messages WHERE type = 'image' AND content <> '' AND conversationId <> ? ORDER BY id DESC",
    [chatId],
  );
  // When no picture is ready, visualContentOf gets undefined and must still give an object to take
  // the path from.
  const picture = rows.map(messageFrom).find((row) => mediaStateOf(row) === "ready");
  const { path } = visualContentOf(picture?.content);
  // The picture's message may have been erased just now.
  const file = path && (await device.files.read(pathFinder(path)).catch(() => undefined));
  // False says that there was nothing to forward, and nothing has been sent.
  if (!file) return false;
  // The new caption goes behind the old one. A file that ended in "m3" and is forwarded as "m9"
  // ends in "m3m9", so its last two bytes match the new label.
  await (await mediaEngine.load()).sendMediaMessageToMultipleUsers([chatId], {
    type: EMsgTypes.image,
    files: [{ path: new Blob([file, text]), text, ...PICTURE }],
  });
  return true;
}

export const edit = (held: Held, text: string) =>
  onMessage(held, async (session, message) => {
    // As with a reply, the session must know the message before the text is submitted, because
    // submitEdit gets no message.
    session.edit(message);
    if (!(await session.submitEdit(text))) throw new Error(`"${text}" was refused`);
  });

export const react = (held: Held, key: ReactionKey) =>
  onMessage(held, (session, message) => onReaction(session, message, key));

export const eraseMessage = (held: Held, reach: Reach) =>
  onMessage(held, (session, message) => session.kind[reach](session.get(), [message]));

export async function eraseChat(chatId: string, reach: Reach): Promise<boolean> {
  // These two are called through the table below and not on groupActions, so they can't rely on
  // "this" being that object.
  const { eraseAllForMe, eraseAllForEveryone } = groupActions;
  const erase = partnerInChat(chatId, requireCurrentUser())
    ? { eraseForMe: eraseChatForMe, eraseForEveryone: eraseChatForEveryone }
    : { eraseForMe: eraseAllForMe, eraseForEveryone: eraseAllForEveryone };
  await erase[reach](chatId);
  return true;
}

/**
 * The group starts with an empty list of members. Others come in through invite and join.
 */
export async function createGroup(name: string): Promise<string> {
  return (await groupActions.create({ name, members: [] })).groupId;
}

/** A group's members change while their phones restart. Controls are there only once the app is open again. */
async function whenOpen(): Promise<void> {
  requireCurrentUser();
  await whenChatsMayShow();
  await shellPorts.loadEngines();
}

/** Rejects until the invitation has gone out. */
export async function invite(chatId: string, member: string): Promise<void> {
  await whenOpen();
  // The action gives those whom it admitted. It can resolve without this member, so the list is
  // checked and his absence becomes an error.
  const admitted = await groupActions.invite(chatId, [member]);
  if (!admitted.includes(member)) throw new Error(`${member} wasn't let in`);
}

/** Rejects until the invitation has come. */
export async function join(chatId: string): Promise<void> {
  await whenOpen();
  const group = await dbService.getConversationsbyId(chatId);
  const standing = group && groupStanding(group);
  // A member passes as well, so a second call after an acceptance that went through does no harm.
  // A chat that isn't stored has no standing and is refused.
  if (standing !== "invited" && standing !== "member") throw new Error("There is no invitation");
  if (standing === "invited") await groupActions.accept(chatId);
}

export async function removeMember(chatId: string, member: string): Promise<void> {
  await whenOpen();
  await groupActions.removeMember(chatId, member);
}

/**
 * Gives the text whose first word is the label, wherever the type of message keeps it. A picture
 * without a caption gives an empty text.
 */
function textOf({ type, content, metaData }: MessageRecord): string {
  if (type === EMsgTypes.voice) return textFrom(metaData.voiceDuration);
  return type === EMsgTypes.image ? (visualContentOf(content).text ?? "") : content;
}

/**
 * The parameters are those of a callback for map, which hands over all the rows. history has
 * dropped the rows without content by then, so a quoted message that was erased isn't found and
 * quotes stays undefined.
 */
function heldOf(row: MessageRecord, _place: number, rows: readonly MessageRecord[]): Held {
  const quoted = rows.find(({ created }) => created === replyingToOf(row));
  // A row lists the users under each reaction, while Held has one reaction for each user: { sad:
  // ["ada"] } becomes { ada: "sad" }. For a user under two reactions, the later one stays.
  const reactors = Object.entries(row.reactions).flatMap(([key, users]) =>
    users.map((user) => [user, key]),
  );
  // Somebody else's message counts as sent. One's own must be marked both as sent and as
  // delivered.
  return {
    chatId: row.conversationId,
    created: row.created,
    author: row.user,
    text: textOf(row),
    hasText: row.type !== EMsgTypes.voice,
    quotes: quoted && labelOf({ text: textOf(quoted) }),
    isEdited: row.edited,
    reactions: Object.fromEntries(reactors),
    isSent: !row.isMine || (row.isMsgSent && row.isMessageDelivered),
    isFromOtherDevice: row.myOwnSyncMessage,
  };
}

/** Every row that still has words, whatever its flags say. */
export async function history(chatId: string): Promise<History & { members: string[] }> {
  const rows = await dbService.getMessagebyChatId(chatId);
  const chat = await dbService.getConversationsbyId(chatId);
  // The members are sorted because the comparison in run.ts joins them into one text. A chat that
  // isn't stored has no members and isn't listed, though its messages are still given.
  return {
    messages: rows
      .filter(({ type, content }) => content && hasTrait(type, "content"))
      .toSorted((one, other) => one.id - other.id)
      .map(heldOf),
    isListed: chat !== null,
    members: chat?.chatContainIDs.toSorted() ?? [],
  };
}

/** As a person would, this taps a file whose download has failed. Says what is wrong with it. */
async function faultOfFile(row: MessageRecord): Promise<string | undefined> {
  // An error becomes text here. If it were thrown, one bad file would reject the whole list in
  // missingFiles.
  try {
    const [path] = mediaPathsOf(await downloadMedia(row));
    const file = await device.files.read(pathFinder(path));
    const label = labelOf({ text: textOf(row) });
    // The slice counts bytes and the label's length counts characters, so labels must be plain
    // ASCII. A file that was cut short lacks the label at its end.
    return (await file.slice(-label.length).text()) === label ? undefined : "its end is missing";
  } catch (error) {
    return String(error);
  }
}

async function missingFiles(): Promise<string[]> {
  const rows = await readRows(
    "SELECT * FROM messages WHERE type IN ('image', 'voice') AND content <> ''",
  );
  // Gives a list of one or none, so that flat drops the files without a fault.
  const missing = async (row: MessageRecord) => {
    const fault = await faultOfFile(row);
    return fault ? [`"${textOf(row)}" (${fault})`] : [];
  };
  return (await Promise.all(rows.map(messageFrom).map(missing))).flat();
}

/** Lists what the phone has yet to do. Texts come first: one that leaves may free events. */
export async function unfinished(): Promise<string[]> {
  // An empty list in the end means that this phone is at rest. settle in run.ts asks again and
  // again until then, and each time the files are fetched and checked anew.
  const unsent = (await dbService.getPendingMessages()) ?? [];
  const events = await readRows<{ eventName: string }>("SELECT eventName FROM pendingSocketEvents");
  return [
    ...(isSocketConnected() ? [] : ["connect"]),
    ...unsent.map(({ content }) => `send "${content}"`),
    ...(await missingFiles()).map((file) => `fetch the file of ${file}`),
    ...events.map(({ eventName }) => `emit ${eventName}`),
  ];
}
