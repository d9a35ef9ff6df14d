import { type DestinationSwitchResult, switchBackupDestination } from "@/backup/destination";
import { getLastBackupKeyError } from "@/backup/keys/requests";
import { prepareBackupKeys, resolveEnablePath } from "@/backup/keys/service";
import { alertService } from "@/core/alerts";
import { tolerate } from "@/core/debugLog";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { withMainSpinner } from "@/services/device/spinner";
import { EYarvoBackupNetwork, EYarvoBackupSchedule } from "@/wire/enums";
import { showBackupApiError } from "./errors";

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

export async function switchTo(
  account: string,
  destination: "cloud" | "vemmo",
): Promise<DestinationSwitchResult["ok"]> {
  const switching = switchBackupDestination(account, destination);
  return (await tolerate("Changing where backups go", switching))?.ok ?? false;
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
