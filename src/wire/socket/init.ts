import * as z from "zod/mini";
import { newPinWord } from "../records/newPin";

const entries = z.nullish(z.array(z.unknown()));

/** The payload of `INIT`, which the server sends once on each connection. */
export const initPayloadShape = z.object({
  data: z.object({
    /** The server's clock in milliseconds. */
    timestamp: z.number(),
    /** Names all that came before: the feature flags, the relay, the layouts. Earlier servers don't say it. */
    configuration: z.optional(z.string()),
    newPin: z.optional(newPinWord),
    conversations: entries,
    groups: entries,
  }),
});
export type InitPayload = z.output<typeof initPayloadShape>;
