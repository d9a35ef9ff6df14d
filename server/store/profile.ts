import { z } from "zod";
import { ECALLSTATES, PINLENGTH } from "@/wire/enums";
import { SETTINGS } from "@/wire/settings";
import { eachOf } from "@/wire/settingViews";

const text = () => z.string().default("");
const flag = () => z.boolean().default(false);

/** An account's settings, stored as one JSON value. A new field needs only its default. */
export const profileSchema = z.object({
  ...eachOf(SETTINGS, {
    flag: (initial) => z.boolean().default(initial),
    text: (initial) => z.string().default(initial),
    count: (initial) => z.number().default(initial),
    permission: (initial) => z.enum(ECALLSTATES).default(initial),
    pinLength: (initial) => z.enum(PINLENGTH).default(initial),
  }),

  // What phones aren't told as it stands, or at all.
  ssPolicy: z.number().default(0),
  missedCalls: z.number().default(0),
  isDecoyMode: flag(),
  isReversePinApplied: flag(),
  /** The stamp of the latest reverse PIN: what was written by then is gone for good. */
  wipedUpTo: z.number().default(0),
  /** When each protection was last set, by its name. */
  protectionsSetAt: z.record(z.string(), z.number()).default({}),

  recoveryEmail: text(),
  twoStepEmail: text(),
  phraseHint: text(),
  questionIds: z.array(z.number()).default([]),
});

export type Profile = z.infer<typeof profileSchema>;
