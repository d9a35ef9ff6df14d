/*
 * Turns the reason for a failed link into translated text; a reason without an entry in TEXTS
 * reads as SYNC_FAILED.
 */
import type { LinkFailure } from "@/core/channels/app";
import { type TextKey, translateText } from "@/core/texts";

const TEXTS: Partial<Record<LinkFailure, TextKey>> = {
  wrong_code: "NO_DEVICE_BEHIND_CODE",
  device_limit: "DEVICE_LIMIT_REACHED",
  in_call: "CANNOT_SWITCH_ACCOUNT",
  other_keys: "OLDER_COPY_ON_DEVICE",
};

export const linkFailureText = (reason: LinkFailure) =>
  translateText(TEXTS[reason] ?? "SYNC_FAILED");
