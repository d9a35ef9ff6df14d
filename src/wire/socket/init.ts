import * as z from "zod/mini";
import { newPinWord } from "../records/newPin";

/** By the server's clock. */
const absence = z.object({ since: z.number(), until: z.number() });
export type Absence = z.output<typeof absence>;

const entries = z.nullish(z.array(z.unknown()));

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
  }),
});
export type InitPayload = z.output<typeof initPayloadShape>;
