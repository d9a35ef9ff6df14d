import { useEffect, useState } from "react";
import { inBackground } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { useFocusEffect } from "@/ui/shell/navigation/place";
import styles from "./notices.module.css";

const wasTold = prefs.lastingStorageRefused;

/** Some browsers put the request to the person, so a refusal stands until the app is installed. */
async function meetsNewRefusal(): Promise<boolean> {
  if (wasTold.get() && !device.lastingStorage.isInstalled()) return false;
  return !(await device.lastingStorage.request()) && !wasTold.get();
}

/** What Safari installs starts with empty storage, and would leave these chats behind. */
function wouldInstallingHelp(): boolean {
  const { lastingStorage } = device;
  return !lastingStorage.isInstalled() && !lastingStorage.placeToInstall();
}

function Refusal({ onHide }: { onHide(): void }) {
  // A new account starts on another tab, and only what was seen has been told.
  useFocusEffect(() => wasTold.set(true));
  return (
    <div role="note" className={styles.storage} data-testid="storageNote">
      <p className="grow">
        {translateText("STORAGE_MAY_BE_CLEARED")}{" "}
        {wouldInstallingHelp() && translateText("INSTALLING_KEEPS_STORAGE")}
      </p>
      <IconButton name="close" size={12} label={translateText("HIDE_THIS_NOTE")} onClick={onHide} />
    </div>
  );
}

/** Asks once there is an account to lose, and says once that the browser refused. */
export function StorageNote() {
  const [isShown, setShown] = useState(false);
  useEffect(() => inBackground("Asking for lasting storage", meetsNewRefusal().then(setShown)), []);
  return isShown && <Refusal onHide={() => setShown(false)} />;
}
