import { useIsConcealing } from "@/core/appLock";
import { BackupNote } from "./BackupNote";
import { CustomYarvoToast } from "./CustomYarvoToast";
import { RestoreMediaProgress } from "./RestoreMediaProgress";
import { SlowNotificationModal } from "./SlowNotificationModal";
import { StorageNote } from "./StorageNote";

/** These notices name friends and count files, so they wait for the real PIN. */
export function HomeNotices() {
  if (useIsConcealing()) return null;
  return (
    <>
      <RestoreMediaProgress />
      <StorageNote />
      <BackupNote />
      <CustomYarvoToast />
      <SlowNotificationModal />
    </>
  );
}
