import { z } from "zod";
import { EYarvoBackupNetwork, EYarvoBackupSchedule } from "@/wire/enums";
import * as field from "../http/fields";
import { optional } from "../http/fields";
import { handleOf } from "../security/deviceHandle";
import type { Backup } from "../store/backups";
import type { DeviceRef } from "../store/devices";
import { BUCKET } from "./backupObjects";
import type { Workplace } from "./family";

const keyBlob = field.text(4096).min(1);

const choices = z.object({
  IsEnabled: optional(field.flag),
  IncludeMedia: optional(field.flag),
  VemmoEnabled: optional(field.flag),
  Network: optional(z.enum(EYarvoBackupNetwork)),
  Schedule: optional(z.enum(EYarvoBackupSchedule)),
});

const settingsIn = (input: z.infer<typeof choices>) => ({
  isEnabled: input.IsEnabled,
  includeMedia: input.IncludeMedia,
  vemmoEnabled: input.VemmoEnabled,
  network: input.Network,
  schedule: input.Schedule,
});

/** Of the phone that wrote the snapshot, another device learns only that it was another. */
function settingsRecord(
  { cloudPassword, recoveryPhrase, deviceUdid: writer, ...settings }: Backup,
  { udid }: DeviceRef,
) {
  const deviceUdid = writer && writer !== udid ? handleOf(writer) : writer;
  return { ...settings, deviceUdid, hasRecovery: cloudPassword !== "" || recoveryPhrase !== "" };
}

export function backupRoutes({ shared, store: { backups, backupObjects } }: Workplace): void {
  function settingsOf(caller: DeviceRef) {
    const backup = backups.find(caller.account);
    return backup && settingsRecord(backup, caller);
  }

  shared.user("POST generate/aws", field.nothing, (_, caller) => {
    const { accessKey, secretKey, sessionToken, renewAt } = backupObjects.openSession(caller);
    return {
      accessKeyId: accessKey,
      secretAccessKey: secretKey,
      sessionToken,
      bucketName: BUCKET,
      region: "",
      expiration: new Date(renewAt).toISOString(),
      directoryName: caller.account,
    };
  });

  shared.user(
    "POST backup/recovery/add",
    choices.extend({ RecoveryPhrase: keyBlob, CloudPassword: keyBlob }),
    (input, caller) =>
      settingsRecord(
        backups.save(caller.account, {
          ...settingsIn(input),
          isEnabled: true,
          cloudPassword: input.CloudPassword,
          recoveryPhrase: input.RecoveryPhrase,
        }),
        caller,
      ),
  );

  shared.user(
    "POST backup/recovery/update",
    z.object({ CloudPassword: keyBlob }),
    ({ CloudPassword }, caller) => {
      if (!settingsOf(caller)?.hasRecovery) return "not_exists";
      backups.save(caller.account, { cloudPassword: CloudPassword });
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

  shared.user("POST backup/setting", field.nothing, (_, caller) => settingsOf(caller));

  shared.user("POST backup/setting/save", choices, (input, caller) =>
    settingsRecord(backups.save(caller.account, settingsIn(input)), caller),
  );

  // The snapshot itself has told when it arrived. Nothing to add, unless the companion app has it.
  shared.user("POST backup/setting/success", choices, (_, caller) => {
    const { account } = caller;
    const { vemmoEnabled = false } = backups.find(account) ?? {};
    const backup = vemmoEnabled ? backups.stampSuccess(account) : backups.save(account, {});
    return settingsRecord(backup, caller);
  });

  shared.user("POST backup/status", field.nothing, (_, caller) => {
    const { isEnabled = false, hasRecovery = false } = settingsOf(caller) ?? {};
    return { isEnabled, hasRecovery };
  });
}
