import * as z from "zod/mini";
import { namedMessagesShape, userNumberShape } from "./shapes";

/** The payload of `convoConfig`. Which fields it has depends on `type`, a member of `EConvoType`. */
export const convoConfigEventShape = z.looseObject({
  type: z.string(),
  to: z.optional(userNumberShape),
  /** The server sets it to the account that sent the event. */
  from: z.optional(userNumberShape),
  /** What differs between the two people is a map by user number. */
  conversation: z.optional(z.looseObject({ chatId: z.string() })),
  chatId: z.optional(z.string()),
  addOtherFriend: z.nullish(z.boolean()),
  subType: z.optional(z.string()),
  /** Minutes. */
  muteFor: z.optional(z.coerce.number()),
  /** Of an erasure: when the newest message was written that the erasing device had. */
  keptOutUpTo: z.optional(z.number()),
  /** Of an erasure for oneself: the newest messages that the erasing device had. */
  had: z.optional(namedMessagesShape),
});
export type ConvoConfigEvent = z.output<typeof convoConfigEventShape>;
