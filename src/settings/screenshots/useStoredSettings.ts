import { useEffect, useState } from "react";
import { dbService } from "@/db";
import type { ScreenshotSettings } from "@/db/screenshots/policy";
import { attemptHere } from "../page/changeSetting";

/** Null until they are read: what can't be read must not be saved over. */
export function useStoredSettings() {
  const [stored, setStored] = useState<ScreenshotSettings | null>(null);
  useEffect(() => {
    void attemptHere("Reading the screenshot settings", async () =>
      setStored(await dbService.getScreenshotSettings()),
    );
  }, []);
  return [stored, setStored] as const;
}
