import { provideCorePorts } from "@/core/corePorts";
import { dbService } from "@/db";
import { followChatsWithBadges } from "@/services/device/badge";

let isWired = false;

/** Before anything reads the current user or deletes a media file. Safe to repeat. */
export function wireDatabase(): void {
  if (isWired) return;
  isWired = true;
  provideCorePorts({ db: dbService });
  followChatsWithBadges();
}
