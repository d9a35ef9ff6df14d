import { z } from "zod";
import { ECALLSTATES, PINLENGTH } from "@/wire/enums";

const text = (initial = "") => z.string().default(initial);
const flag = (initial = false) => z.boolean().default(initial);
const permission = (initial: ECALLSTATES) => z.enum(ECALLSTATES).default(initial);

/** An account's settings, stored as one JSON value. A new field needs only its default here. */
export const profileSchema = z.object({
  userName: text(),
  language: text("en"),
  appVersion: text(),
  deviceModel: text(),
  callingMedium: text("new"),

  allowCalls: permission(ECALLSTATES.FRIENDS),
  allowVideoCalls: permission(ECALLSTATES.FRIENDS),
  allowMessages: permission(ECALLSTATES.ALLOW_EVERYONE),
  allowGroupsInvitation: permission(ECALLSTATES.ALLOW_EVERYONE),
  allowVoiceNotes: permission(ECALLSTATES.ALLOW_EVERYONE),
  // Despite their names, these two are on while the delivery status and the number are shown.
  hideDS: flag(true),
  hideQuon: flag(true),
  hideLastSeen: flag(),
  hideNameInPush: flag(true),
  ssPolicy: z.number().default(0),

  badge: z.number().default(0),
  missedCalls: z.number().default(0),
  enableMessageNotification: flag(true),
  enableCallNotification: flag(true),
  messageNotificationSound: text(),
  messageNotificationAlertType: text("banner"),
  callNotificationSound: text("_BUNDLE_"),
  nDeliveryType: text("instant"),
  enableMkt: flag(true),

  pinStatus: z.enum(PINLENGTH).default(PINLENGTH.FOUR),
  changedPinDT: text(),
  changedPinBy: text(),
  isPsdChange: flag(),
  askPassKey: flag(),
  isReversePinEnabled: flag(),
  isReversePinApplied: flag(),
  /** The stamp of the latest reverse PIN: what was written by then is gone for good. */
  wipedUpTo: z.number().default(0),
  isEnticeKey: flag(),
  /** The one digest kept as it came: a new device needs it to recognise the decoy PIN. */
  enticeKey: text(),
  isDecoyMode: flag(),
  stealthWipeout: flag(),
  /** When each of the two protections that hold without a connection was last set, by its name. */
  protectionsSetAt: z.record(z.string(), z.number()).default({}),
  isPurge: flag(),
  purge: text(),
  isSelfDestruct: flag(),
  selfDestruct: text(),

  recoveryEmail: text(),
  twoStepEmail: text(),
  phraseHint: text(),
  questionIds: z.array(z.number()).default([]),
});

export type Profile = z.infer<typeof profileSchema>;
