import { z } from "zod";
import { EYarvoBackupNetwork, EYarvoBackupSchedule } from "@/wire/enums";
import * as field from "../http/fields";
import { optional } from "../http/fields";
import { handleOf } from "../security/deviceHandle";
import type { Backup } from "../store/backups";
import type { DeviceRef } from "../store/devices";
import { present, presentUnlessNew, provePresent, provePresentUnlessNew } from "./account/proofs";
import { BUCKET } from "./backupObjects";
import type { Workplace } from "./family";

const keyBlob = field.text(4096).min(1);

/** The asking phone must name its own id: a thief who has only its token mustn't learn the id here. */
const asker = z.object({ DeviceUdid: optional(field.deviceId) });

const choices = asker.extend({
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
function nameWriter(writer: string, { udid }: DeviceRef, { DeviceUdid }: z.infer<typeof asker>) {
  if (!writer || writer === DeviceUdid) return writer;
  // An open app of an earlier release doesn't say who asks, and holds back its backups for another phone's.
  return writer === udid ? "" : handleOf(writer);
}

function settingsRecord(
  { cloudPassword, recoveryPhrase, deviceUdid: writer, ...settings }: Backup,
  caller: DeviceRef,
  input: z.infer<typeof asker>,
) {
  const hasRecovery = cloudPassword !== "" || recoveryPhrase !== "";
  return { ...settings, deviceUdid: nameWriter(writer, caller, input), hasRecovery };
}

export function backupRoutes(workplace: Workplace): void {
  const { shared, store } = workplace;
  const { backups, backupObjects } = store;
  function settingsOf(caller: DeviceRef, input: z.infer<typeof asker> = {}) {
    const backup = backups.find(caller.account);
    return backup && settingsRecord(backup, caller, input);
  }

  // A backup that somebody else has written over can't be brought back, nor one whose key he has replaced.
  shared.user("POST generate/aws", present, async (input, caller) => {
    await provePresent(workplace, caller, input);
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
    choices.extend({ ...present.shape, RecoveryPhrase: keyBlob, CloudPassword: keyBlob }),
    async (input, caller) => {
      await provePresent(workplace, caller, input);
      const backup = backups.save(caller.account, {
        ...settingsIn(input),
        isEnabled: true,
        cloudPassword: input.CloudPassword,
        recoveryPhrase: input.RecoveryPhrase,
      });
      return settingsRecord(backup, caller, input);
    },
  );

  shared.user(
    "POST backup/recovery/update",
    present.extend({ CloudPassword: keyBlob }),
    async ({ CloudPassword, ...proof }, caller) => {
      await provePresent(workplace, caller, proof);
      if (!settingsOf(caller)?.hasRecovery) return "not_exists";
      backups.save(caller.account, { cloudPassword: CloudPassword });
      return "";
    },
  );

  // Whoever has the key under the PIN finds both by trying all PINs, where nobody counts his guesses.
  shared.user("POST backup/recovery", present, async (input, caller) => {
    await provePresent(workplace, caller, input);
    const { cloudPassword = "", recoveryPhrase = "" } = backups.find(caller.account) ?? {};
    return { cloudPassword, recoveryPhrase };
  });

  shared.user("POST backup/reset", present, async (input, caller) => {
    await provePresent(workplace, caller, input);
    const { account } = caller;
    if (!backups.find(account)) return;
    backups.save(account, { isEnabled: false, cloudPassword: "", recoveryPhrase: "" });
  });

  shared.user("POST backup/setting", asker, (input, caller) => settingsOf(caller, input));

  shared.user(
    "POST backup/setting/save",
    choices.extend(presentUnlessNew.shape),
    async (input, caller) => {
      const { isEnabled = false, vemmoEnabled = false } = backups.find(caller.account) ?? {};
      // The owner's next phone would offer nothing, though all of it lies here.
      const isTakenAway =
        (isEnabled && input.IsEnabled === false) || (!vemmoEnabled && input.VemmoEnabled === true);
      if (isTakenAway) await provePresentUnlessNew(workplace, caller, input);
      return settingsRecord(backups.save(caller.account, settingsIn(input)), caller, input);
    },
  );

  // The snapshot itself has told when it arrived. Nothing to add, unless the companion app has it.
  shared.user("POST backup/setting/success", choices, (input, caller) => {
    const { account } = caller;
    const { vemmoEnabled = false } = backups.find(account) ?? {};
    const backup = vemmoEnabled ? backups.stampSuccess(account) : backups.save(account, {});
    return settingsRecord(backup, caller, input);
  });

  shared.user("POST backup/status", field.nothing, (_, caller) => {
    const { isEnabled = false, hasRecovery = false } = settingsOf(caller) ?? {};
    return { isEnabled, hasRecovery };
  });
}
