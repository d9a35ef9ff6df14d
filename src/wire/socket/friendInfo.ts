import * as z from "zod/mini";
import { idShape, userNumberShape } from "./shapes";

const text = z.nullish(z.string());

/** The payload of `UPDATE_USER_REAL_TIMEINFO`: what changed about the sender. */
export const friendInfoUpdateEventShape = z.object({
  /** A member of `EUPDATEUSERINFO`. */
  type: z.string(),
  from: userNumberShape,
  to: userNumberShape,
  data: z.looseObject({
    /** Names the server's copy. Without it the event is delivered once and not kept. */
    created: z.optional(idShape),
    imageUrl: text,
    base64Image: text,
    userName: text,
    appVersion: text,
    publicKey: text,
    blocked: z.optional(z.boolean()),
    chatId: text,
    eventType: text,
    type: text,
    allowCalls: text,
    allowMessages: text,
    allowVideoCalls: text,
    allowGroupsInvitation: text,
    allowVoiceNotes: text,
  }),
});
export type FriendInfoUpdateEvent = z.output<typeof friendInfoUpdateEventShape>;
