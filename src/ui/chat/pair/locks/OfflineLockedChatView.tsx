/*
 * Covers a pair chat with an alert for as long as the offline lock hides it, showing both members'
 * pictures around a lock and asking the person to connect. One hook decides whether it shows, and
 * the same answer is passed on to the session.
 */
import { corvelService } from "@/core/corvel";
import { translateText } from "@/core/texts";
import { UserImageComponent } from "@/ui/kit/avatar/Avatar";
import { Engraving } from "@/ui/kit/marks/Engraving";
import styles from "../../overlays/overlays.module.css";
import { useCoversMessages } from "../../session/context";
import { useIsOfflineLocked } from "../../session/useIsOfflineLocked";
import { usePair } from "../context";

export function OfflineLockedChatView() {
  const partner = usePair(({ peer }) => peer.person);
  const isShown = useIsOfflineLocked();
  // Stands before the early return, since hooks must run in the same order on each render, so it
  // is called with false too.
  useCoversMessages(isShown);
  if (!isShown) return null;
  return (
    <div role="alert" className={styles.offlineLock} data-testid="offlineLockedChat">
      <div className={styles.lockCard}>
        <div className={styles.pair}>
          <UserImageComponent user={corvelService.get()} isFromGroup />
          <Engraving icon="OfflineLock" size={110} />
          <UserImageComponent user={partner} className={styles.unreachable} />
        </div>
        <h2>{translateText("OFFLINE_LOCK_ENABLED")}</h2>
        <p>{translateText("THIS_CONVO_CANNOT_BE_ACCESSED")}</p>
        <p>{translateText("PLEASE_CONNECT_INTERNET")}</p>
      </div>
    </div>
  );
}
