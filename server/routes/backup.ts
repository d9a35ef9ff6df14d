import { z } from "zod";
import * as field from "../http/fields";
import { optional } from "../http/fields";
import { refuse } from "../refusal";
import type { Backup } from "../store/backups";
import type { Workplace } from "./family";

const keyBlob = field.text(4096).min(1);

const choices = z.object({
  IsEnabled: optional(field.flag),
  IncludeMedia: optional(field.flag),
  VemmoEnabled: optional(field.flag),
  Network: optional(z.enum(["wifi", "wifiCellular"])),
  Schedule: optional(z.enum(["daily", "weekly", "monthly"])),
  DeviceName: optional(field.text()),
});

function settingsIn(input: z.infer<typeof choices>, deviceUdid: string) {
  return {
    isEnabled: input.IsEnabled,
    includeMedia: input.IncludeMedia,
    vemmoEnabled: input.VemmoEnabled,
    network: input.Network,
    schedule: input.Schedule,
    deviceName: input.DeviceName,
    deviceUdid,
  };
}

function settingsRecord({ cloudPassword, recoveryPhrase, ...settings }: Backup) {
  return { ...settings, hasRecovery: cloudPassword !== "" || recoveryPhrase !== "" };
}

export function backupRoutes({ shared, store: { backups } }: Workplace): void {
  function settingsOf(account: string) {
    const backup = backups.find(account);
    return backup && settingsRecord(backup);
  }

  shared.user("POST generate/aws", field.nothing, () => refuse("storage_unavailable"));

  shared.user(
    "POST backup/recovery/add",
    choices.extend({ RecoveryPhrase: keyBlob, CloudPassword: keyBlob }),
    (input, { account, udid }) =>
      settingsRecord(
        backups.save(account, {
          ...settingsIn(input, udid),
          isEnabled: true,
          cloudPassword: input.CloudPassword,
          recoveryPhrase: input.RecoveryPhrase,
        }),
      ),
  );

  shared.user(
    "POST backup/recovery/update",
    z.object({ CloudPassword: keyBlob }),
    ({ CloudPassword }, { account }) => {
      if (!settingsOf(account)?.hasRecovery) return "not_exists";
      backups.save(account, { cloudPassword: CloudPassword });
      return "";
    },
  );

  shared.user("POST backup/recovery", field.nothing, (_, { account }) => {
    const { cloudPassword = "", recoveryPhrase = "" } = backups.find(account) ?? {};
    return { cloudPassword, recoveryPhrase };
  });

  shared.user("POST backup/reset", field.nothing, (_, { account }) => {
    if (!backups.find(account)) return;
    backups.save(account, { isEnabled: false, cloudPassword: "", recoveryPhrase: "" });
  });

  shared.user("POST backup/setting", field.nothing, (_, { account }) => settingsOf(account));

  shared.user("POST backup/setting/save", choices, (input, { account, udid }) =>
    settingsRecord(backups.save(account, settingsIn(input, udid))),
  );

  shared.user("POST backup/setting/success", choices, (input, { account, udid }) => {
    const lastCreated = new Date().toISOString();
    return settingsRecord(backups.save(account, { ...settingsIn(input, udid), lastCreated }));
  });

  shared.user("POST backup/status", field.nothing, (_, { account }) => {
    const { isEnabled = false, hasRecovery = false } = settingsOf(account) ?? {};
    return { isEnabled, hasRecovery };
  });
}
