import { provideCorePorts } from "@/core/corePorts";
import { dbService } from "@/db";
import { followChatsWithBadges } from "@/services/device/badge";

/** Before anything reads the current user or deletes a media file. */
export function wireDatabase(): void {
  provideCorePorts({ db: dbService });
  followChatsWithBadges();
}
