import { provideCorePorts } from "@/core/corePorts";
import { dbService } from "@/db";

/** Before anything reads the current user or deletes a media file. */
export function wireDatabase(): void {
  provideCorePorts({ db: dbService });
}
