import { useEffect, useState } from "react";
import { onAnyChatChange } from "@/core/chats/chatChanges";
import { dbService } from "@/db";
import type { ScreenshotSettings } from "@/db/screenshots/policy";
import { attemptHere } from "../page/changeSetting";

/**
 * Null until the settings are read: what can't be read must not be saved over. Nor must a change
 * from another device of the account, which shows in the chats with the friends whom it concerns.
 */
export function useStoredSettings() {
  const [stored, setStored] = useState<ScreenshotSettings | null>(null);
  useEffect(() => {
    const read = async () => setStored(await dbService.getScreenshotSettings());
    void attemptHere("Reading the screenshot settings", read);
    return onAnyChatChange(read, { parts: ["partner"] });
  }, []);
  return [stored, setStored] as const;
}
