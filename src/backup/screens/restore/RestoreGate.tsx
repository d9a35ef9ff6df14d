import { useEffect } from "react";
import { backupState } from "@/backup/backupState";
import { RestoreOfferStore } from "@/backup/state/offerStore";
import { areOnlyFilesOwed } from "@/backup/state/restore";
import { useIsConcealing } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { useStore } from "@/core/createStore";
import { translateText } from "@/core/texts";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { CoverUnderCall } from "@/ui/shell/overlays/CoverUnderCall";
import { LoadedView } from "@/ui/shell/views/LoadedView";
import { lazyView } from "@/ui/shell/views/lazyView";

const page = lazyView(() => import("./RestoreBackup"), "RestoreOfferPage");
const props = { onward: {} };

function check(): void {
  if (areOnlyFilesOwed()) RestoreOfferStore.forget();
  else RestoreOfferStore.announce();
}

/** Over the screens and under the lock, until the offer that a sign-in has left is answered or put off. */
export function RestoreGate() {
  const offer = useStore(backupState, (state) => state.restoreOffer);
  const isConcealing = useIsConcealing();
  useEffect(check, []);
  useLocalEvent(EListners.openSecurityPin, check);
  // A sign-out closes all modals, too, and nobody is left to answer.
  useLocalEvent(EListners.closeAllModals, check);
  useLocalEvent(EListners.appStateListner, (state) => state === "active" && check());
  // While concealing, not even a fading glimpse of the offer may show.
  if (isConcealing) return null;
  return (
    <CoverUnderCall open={offer !== null} animation="fade" label={translateText("RESTORE_BACKUP")}>
      <LoadedView view={page} props={props} />
    </CoverUnderCall>
  );
}
