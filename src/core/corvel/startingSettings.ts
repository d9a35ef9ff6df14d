import { ECALLSTATES } from "@/wire/enums";

/** What a new account has chosen, as its settings show it. */
export const STARTING_SETTINGS = {
  allowCalls: ECALLSTATES.FRIENDS,
  allowVideoCalls: ECALLSTATES.FRIENDS,
  allowMessages: ECALLSTATES.ALLOW_EVERYONE,
  allowVoiceNotes: ECALLSTATES.ALLOW_EVERYONE,
  allowGroupsInvitation: ECALLSTATES.FRIENDS,
  callNotificationSound: "_BUNDLE_",
  hideNameInPush: true,
} as const;
