/*
 * Keeps two layers for the settings page: what is stored, and over it the changes still being
 * sent. A change shows at once, is sent late, and leaves the upper layer after the server's
 * answer, so that a refused value falls back to the stored one.
 */
import { useState } from "react";
import { getLastBackupKeyError } from "@/backup/keys/requests";
import { type BackupSettingsChange, saveBackupSettings } from "@/backup/keys/serverSettings";
import * as settings from "@/backup/settings";
import { currentUserNumber } from "@/core/account";
import { showBackupApiError } from "../errors";
import { createLateSteps } from "./lateSteps";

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
  // Passed as an initializer, it runs once, and the waiting changes outlast each render.
  const [late] = useState(createLateSteps);
  const refresh = () => setStored(readAll());

  /** Sends the last of several quick changes, also when the page has been left meanwhile. */
  function change(shown: Partial<Shown>, sent: BackupSettingsChange, store: () => void): void {
    // The first key alone names the change, so `shown` must hold one field: a second would never
    // leave `unsaved`.
    const [field = ""] = Object.keys(shown);
    const account = currentUserNumber();
    setUnsaved((others) => ({ ...others, ...shown }));
    late.plan(field, async () => {
      if (account !== currentUserNumber()) return;
      // Stored here only once the server has accepted it.
      if (await saveBackupSettings(sent, account)) store();
      else showBackupApiError(getLastBackupKeyError());
      // A newer change of this field came during the sending. Its value must stay on show, and its
      // own step clears it.
      if (late.isWaiting(field)) return;
      refresh();
      setUnsaved(({ [field as keyof Shown]: _saved, ...others }) => others);
    });
  }

  return { shown: { ...stored, ...unsaved }, refresh, change };
}
