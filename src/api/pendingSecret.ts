/** What the account's record becomes with a new PIN or password, while that is on its way to the server. */
import * as z from "zod/mini";
import { secrets } from "@/core/prefs";
import { textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";

const secretChange = z.partial(
  z.object({
    pin: z.string(),
    digitPin: z.array(z.string()),
    pinLength: z.number(),
    password: z.string(),
    isPsdChange: z.boolean(),
    isDecoyPinEnabled: z.boolean(),
    decoyPin: z.string(),
    is2FAVerified: z.boolean(),
    isPinUnconfirmed: z.boolean(),
  }),
);

export type SecretChange = z.infer<typeof secretChange>;

export function pendingSecret(account: string): SecretChange | undefined {
  return secretChange.safeParse(secrets.pendingSecret.of(account).get()).data;
}

/** The PIN from before that change, if it was typed for it. The record never takes it over. */
export const formerPinOf = (account: string): string =>
  textFrom(recordFrom(secrets.pendingSecret.of(account).get()).formerPin);
