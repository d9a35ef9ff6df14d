import { backupSecrets } from "@/core/prefs/backupPrefs";
import { device } from "@/device";
import { passwordDigest } from "@/wire/digest";

/** Remembers on this phone what opens the account's older backup. Nothing is sent. */
export async function saveOlderBackupPassword(quon: string, password: string): Promise<void> {
  await backupSecrets.olderBackupKey.of(quon).save(await passwordDigest(quon, password));
  const marker = `${device.files.folders.library}/LocalDatabase/${quon}_Yarvo.txt`;
  await device.files.write(marker, JSON.stringify(`${quon}/${quon}_backup`));
}
