/** Checks what phones send as messages, and builds what the server passes on. */
import { z } from "zod";
import { createChatID, EChatIdInitial } from "@/wire/chatId";
import { EMsgSendTypes, EMsgTypes, EScoketEvents, ESocketChatConfigEvents } from "@/wire/enums";
import type { MessageType } from "@/wire/messageTypes";
import { isPlausible } from "@/wire/time";
import * as field from "../../http/fields";
import { optional } from "../../http/fields";
import { recordIn } from "../../input";
import { pictureUrlOf } from "../../views/files";
import { showsPicture } from "../../views/referral";
import type { Hub } from "../hub";
import { otherDevicesOf, type Sender } from "../post/gate";
import type { Envelope, Notice } from "../post/post";
import { type Dated, erasedUpTo, timeOf } from "./moments";

export const createdField = field.textOrNumber(30).pipe(z.string().regex(/^\d+(\.\d+)?$/));

/** The messages in a list that a phone has sent. */
export const createdsIn = (list: readonly unknown[]): string[] =>
  list.flatMap((id) => createdField.safeParse(id).data ?? []);

/**
 * A field that passes unread. A record becomes its JSON text: nested deeply enough, it could be
 * stored and yet break the list in which its receiver gets everything that waits.
 */
export const unread = z
  .unknown()
  .transform((value) => (value && typeof value === "object" ? JSON.stringify(value) : value));

export const messageOf = <Type extends MessageType>(types: readonly Type[]) =>
  z
    .object({
      type: z.literal(types),
      created: createdField,
      conversationId: optional(field.text()),
      content: unread.optional(),
    })
    .catchall(unread);

export interface Draft extends Dated {
  type: string;
}

/** Whatever the message says of author and chat is replaced by what the server knows. */
export function envelopeOf(from: string, to: string, draft: Draft, details?: object): Envelope {
  const conversationId = createChatID(from, to);
  const stamps = {
    conversationId,
    user: from,
    sender: from,
    receiver: to,
    // With that list the app would delete its copy by the time alone, in whichever chat.
    remainingDeliveredTo: undefined,
  };
  const type = ESocketChatConfigEvents.CREATE;
  // Assigned, since each field that is new to a spread copy costs the engine microseconds.
  const message = Object.assign({}, draft, stamps);
  return Object.assign({}, details, { type, from, to, conversationId, message });
}

/**
 * The settings in a privacy record are changed over HTTP, each by itself. What a phone says of them
 * here is its copy, which may have waited for days and would undo what another device has changed.
 */
export function vouchedPrivacy(hub: Hub, account: string, given: unknown, hasPicture = true) {
  const { publicKey, profile } = hub.store.accounts.get(account);
  const imageUrl = hasPicture ? pictureUrlOf(hub, account) : "";
  const record = recordIn(given);
  return {
    ...record,
    userName: profile.userName,
    allowMessages: profile.allowMessages,
    allowCalls: profile.allowCalls,
    allowVideoCalls: profile.allowVideoCalls,
    allowGroupsInvitation: profile.allowGroupsInvitation,
    allowVoiceNotes: profile.allowVoiceNotes,
    hideDS: profile.hideDS,
    hideQuon: profile.hideQuon,
    publicKey,
    imageUrl,
    isProfileRemoved: imageUrl === "",
    ...(!hasPicture && { thumbBase64: "" }),
  };
}

const ERASING: readonly string[] = [EMsgTypes.conversationDeleted, EMsgTypes.reversePinTriggered];

/** A client's message as it may be passed on to `reader`. */
export function vouched<Message extends Draft & { content?: unknown }>(
  hub: Hub,
  account: string,
  message: Message,
  reader = account,
): Message {
  if (ERASING.includes(message.type)) {
    return { ...message, time: String(erasedUpTo(timeOf(message))) };
  }
  const isDated = isPlausible(timeOf(message), Date.now());
  const dated = isDated ? message : { ...message, time: hub.nextCreated() };
  if (message.type !== EMsgTypes.userPrivacy) return dated;
  const hasPicture = showsPicture(hub.store, account, reader);
  const profile = vouchedPrivacy(hub, account, message.content, hasPicture);
  return { ...dated, content: JSON.stringify(profile) };
}

/** A message that the server writes itself. */
export function controlMessage(hub: Hub, type: EMsgTypes, content: object) {
  const created = hub.nextCreated();
  return {
    type,
    content: JSON.stringify(content),
    created,
    id: created,
    time: created,
    messageType: EMsgSendTypes.normal,
    bubbleMessageAddedTime: "",
    duration: 0,
    imageMetaData: "",
  };
}

/**
 * In place of what somebody says of himself to one who has never answered: only what the server knows, and his small
 * picture only where he has said it himself. Thousands may get it for one short event.
 */
export function plainProfile(
  hub: Hub,
  account: string,
  reader: string,
  { created, content }: Draft & { content?: unknown },
) {
  const hasPicture = showsPicture(hub.store, account, reader);
  const { thumbBase64 } = recordIn(content);
  const isKnown = Boolean(thumbBase64) && thumbBase64 === hub.store.accounts.thumbOf(account);
  const profile = vouchedPrivacy(hub, account, isKnown ? { thumbBase64 } : {}, hasPicture);
  return { ...controlMessage(hub, EMsgTypes.userPrivacy, profile), id: created, created };
}

/** Stands for the chat in what concerns the account as a whole. */
export const accountChannel = (account: string) => EChatIdInitial.singleChatPrefix + account;

/** A notice from the server that carries its own name, by which the app deletes it when done. */
export function namedNotice(hub: Hub, sender: string, event: string, payload: object): Notice {
  const name = { created: hub.nextCreated(), conversationId: accountChannel(sender) };
  return { event, payload: { ...payload, ...name }, sender, ...name };
}

/** Has the caller's other devices repeat a change. */
export function repeatOnOwnDevices(
  hub: Hub,
  caller: Sender,
  update: { type: string; [field: string]: unknown },
  options: Pick<Notice, "isErasure" | "topic"> = {},
): Notice {
  const named = namedNotice(hub, caller.account, EScoketEvents.UPDATE_USER_SETTING, update);
  const notice = { ...named, ...options };
  hub.post.notify(otherDevicesOf(caller), notice);
  return notice;
}
