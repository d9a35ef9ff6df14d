import { useState } from "react";
import { getLastBackupKeyError } from "@/backup/keys/requests";
import { type BackupSettingsChange, saveBackupSettings } from "@/backup/keys/serverSettings";
import * as settings from "@/backup/settings";
import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { showBackupApiError } from "../errors";

/** Quick changes of one setting are sent as one. */
const SAVE_DELAY_MS = 800;

const readAll = () => ({
  isEnabled: settings.isBackupEnabled(),
  destination: settings.getBackupDestination(),
  frequency: settings.getBackupFrequency(),
  includeMedia: settings.isBackupMediaIncluded(),
  isCellularAllowed: settings.isCellularAllowedForMedia(),
  hasVemmoWarning: settings.hasVemmoQuonWarning(),
  lastBackupAt: settings.getLastBackupAt(),
});

type Shown = ReturnType<typeof readAll>;

/** What the page shows is what is stored, but for a change that is still on its way. */
export function useShownSettings() {
  const [stored, setStored] = useState(readAll);
  const [unsaved, setUnsaved] = useState<Partial<Shown>>({});
  const [timers] = useState(() => new Map<string, ReturnType<typeof setTimeout>>());
  const refresh = () => setStored(readAll());

  /** Sends the last of several quick changes, also when the page has been left meanwhile. */
  function change(shown: Partial<Shown>, sent: BackupSettingsChange, store: () => void): void {
    const [field = ""] = Object.keys(shown);
    const account = currentUserNumber();
    setUnsaved((others) => ({ ...others, ...shown }));
    clearTimeout(timers.get(field));
    async function save(): Promise<void> {
      timers.delete(field);
      if (account !== currentUserNumber()) return;
      if (await saveBackupSettings(sent, account)) store();
      else showBackupApiError(getLastBackupKeyError());
      if (timers.has(field)) return;
      refresh();
      setUnsaved(({ [field as keyof Shown]: _saved, ...others }) => others);
    }
    timers.set(
      field,
      setTimeout(() => inBackground("Saving a backup setting", save()), SAVE_DELAY_MS),
    );
  }

  return { shown: { ...stored, ...unsaved }, refresh, change };
}
