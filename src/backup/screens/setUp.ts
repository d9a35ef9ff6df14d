import { type DestinationSwitchResult, switchBackupDestination } from "@/backup/destination";
import { getLastBackupKeyError } from "@/backup/keys/requests";
import { prepareBackupKeys, resolveEnablePath } from "@/backup/keys/service";
import { runBackupNow } from "@/backup/runs/triggers";
import { alertService } from "@/core/alerts";
import { inBackground, tolerate } from "@/core/debugLog";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { withMainSpinner } from "@/services/device/spinner";
import { EYarvoBackupNetwork, EYarvoBackupSchedule } from "@/wire/enums";
import { showBackupApiError } from "./errors";
import { tellOutcome } from "./settings/outcomes";

/** What a backup is switched on with, handed from screen to screen until its keys are there. */
export interface SwitchOnSettings {
  includeMedia: boolean;
  network: EYarvoBackupNetwork;
  schedule: EYarvoBackupSchedule;
  destination: "cloud" | "vemmo";
}

declare module "@/core/navigation" {
  interface RouteParams {
    CreateBackupPhraseScreen: { settings?: SwitchOnSettings } | undefined;
    VerifyBackupPhraseScreen: {
      phrase: readonly string[];
      settings?: SwitchOnSettings;
      /** Once the phrase is set up. */
      callBack?(): void;
    };
    RecoverBackupKeyScreen: { settings?: SwitchOnSettings } | undefined;
  }
}

const FIRST_SETTINGS: SwitchOnSettings = {
  includeMedia: false,
  network: EYarvoBackupNetwork.wifi,
  schedule: EYarvoBackupSchedule.daily,
  destination: "cloud",
};

/** True when the keys are here. Else a phrase screen has opened, or the failure has been said. */
export async function findKeys(account: string): Promise<boolean> {
  const path = await withMainSpinner(() => resolveEnablePath(account));
  switch (path) {
    case "ready":
      return true;
    case "error":
      showBackupApiError(getLastBackupKeyError());
      return false;
    default: {
      const routeName = path === "fresh" ? "CreateBackupPhraseScreen" : "RecoverBackupKeyScreen";
      navigationEmit({ type: "navigate", routeName, params: { settings: FIRST_SETTINGS } });
      return false;
    }
  }
}

async function makeFirstBackup(): Promise<void> {
  const result = await runBackupNow();
  // Nobody has asked for this backup, and what holds it up shows by itself.
  if (result.outcome !== "nothing-yet" && result.outcome !== "held") tellOutcome(result);
}

/** Backs up at once: a person who reads that backup is on relies on it from then on. */
export async function switchTo(
  account: string,
  destination: "cloud" | "vemmo",
): Promise<DestinationSwitchResult["ok"]> {
  const switching = switchBackupDestination(account, destination);
  const isOn = (await tolerate("Changing where backups go", switching))?.ok ?? false;
  if (isOn) inBackground("The first backup", makeFirstBackup());
  return isOn;
}

/** With the keys stored. Backup stays off when this fails, and the settings page shows it. */
export async function switchOnAfterPhrase(
  account: string,
  settings: SwitchOnSettings = FIRST_SETTINGS,
): Promise<boolean> {
  return (await prepareBackupKeys()) && switchTo(account, settings.destination);
}

export const tellBackup = (text: Parameters<typeof translateText>[0]) =>
  alertService.show(translateText(text), { title: translateText("BACKUP") });
