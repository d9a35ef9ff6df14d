import * as z from "zod/mini";
import { idShape, textShape, userNumberShape } from "./shapes";

/**
 * A message as it travels. `type` is any text, since a newer app may know more types, and fields
 * that aren't named here are passed on.
 */
export const wireMessageShape = z.looseObject({
  conversationId: textShape,
  /** Ciphertext for content, plain text for control messages. */
  content: textShape,
  bubbleMessageAddedTime: textShape,
  created: idShape,
  duration: textShape,
  /** JSON text, or empty. */
  imageMetaData: textShape,
  messageType: textShape,
  id: textShape,
  /** When it was sent, by the server's clock. */
  time: textShape,
  type: z.string(),
  /** The author. The server overwrites it with the account that sent it. */
  user: textShape,
  /** JSON text, or empty. */
  metaData: z.optional(textShape),
  isAudio: z.optional(z.unknown()),
  /**
   * On a delivery report: the ids of the messages that came together with the one in `content`,
   * joined by commas. Earlier releases leave it out, and mean all that was written before that one.
   */
  cameWith: z.optional(z.string()),
  groupId: z.optional(z.string()),
  /**
   * Set by the server for a receiver who hides what reaches him: his public key and the author's as it took the message.
   * If either has changed since, it may be unreadable by nobody's fault.
   */
  sealedFor: z.optional(z.unknown()),
  sealedBy: z.optional(z.unknown()),
  /** Set by the server. Both are the own number on a copy for the author's other devices. */
  sender: z.optional(userNumberShape),
  receiver: z.optional(userNumberShape),
});
export type WireMessage = z.output<typeof wireMessageShape>;

/** What the server makes a notification of. */
const pushObjectShape = z.object({
  userNumber: textShape,
  badge: textShape,
  deviceToken: textShape,
  /** JSON text of `{chatId, messageId}`. */
  pushData: textShape,
  message: textShape,
  title: textShape,
});
export type PushObject = z.output<typeof pushObjectShape>;

/** A `chatConfig` event that carries a message. Control messages leave the push fields out. */
const chatConfigEnvelopeShape = z.looseObject({
  /** A member of `ESocketChatConfigEvents`. */
  type: z.string(),
  to: userNumberShape,
  id: z.optional(textShape),
  from: userNumberShape,
  isNotificationEnabled: z.optional(z.boolean()),
  pushData: z.nullish(pushObjectShape),
  pushToken: z.nullish(z.string()),
  tokenBasePush: z.optional(z.boolean()),
  /** The push token is new, and the receiver is to store it. */
  syncPushToken: z.optional(z.boolean()),
  pushType: z.optional(z.string()),
  isPendingMessage: z.optional(z.boolean()),
  /** The public key that the content can be read with, for the server alone: it refuses a former one. */
  sealedFor: z.optional(z.string()),
  message: wireMessageShape,
  conversationId: z.string(),
});
export type ChatConfigEnvelope = z.output<typeof chatConfigEnvelopeShape>;

/** One entry of the list in `DELETE_MULTIPLE_MESSAGES`, which travels as JSON text. */
const serverDeleteItemShape = z.object({
  /** The item's `created`. */
  id: idShape,
  conversationId: textShape,
});
export type ServerDeleteItem = z.output<typeof serverDeleteItemShape>;
