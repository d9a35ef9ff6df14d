import * as z from "zod/mini";
import { createChatID } from "../chatId";
import { newPinWord } from "../records/newPin";

/** By the server's clock. */
const absence = z.object({ since: z.number(), until: z.number() });
export type Absence = z.output<typeof absence>;

const entries = z.nullish(z.array(z.unknown()));

const PARTNER_LENGTH = 9;
/** One change of millions is missed, until the next. */
const MARK_LENGTH = 4;

/** A chat that `INIT` only names: by the partner's number, and the beginning of its digest. */
export const nameOfChat = (partner: string, digest: string) =>
  partner + digest.slice(0, MARK_LENGTH);

export interface NamedChat {
  chatId: string;
  /** The beginning of the digest. */
  mark: string;
}

export const readNamedChats = (named: string, account: string): NamedChat[] =>
  (named ? named.split(",") : []).map((name) => ({
    chatId: createChatID(account, name.slice(0, PARTNER_LENGTH)),
    mark: name.slice(PARTNER_LENGTH),
  }));

/** The payload of `INIT`, which the server sends once on each connection. */
export const initPayloadShape = z.object({
  data: z.object({
    /** The server's clock in milliseconds. */
    timestamp: z.number(),
    /** Names all that came before: the feature flags, the relay, the layouts. Earlier servers don't say it. */
    configuration: z.optional(z.string()),
    newPin: z.optional(newPinWord),
    /** When no phone was served in the last month, as far as the server knows. It comes with the chats, if at all. */
    absences: z.optional(z.array(absence)),
    conversations: entries,
    groups: entries,
    /**
     * The other chats in which the account has never written, the newest first, joined by commas. With it, the two lists
     * are complete and have the message requests in them. Earlier servers don't say it.
     */
    named: z.optional(z.string()),
  }),
});
export type InitPayload = z.output<typeof initPayloadShape>;
