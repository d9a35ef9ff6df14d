/*
 * Follows one person's presence and draws it as a line in the chat's header. The hook starts with
 * what is expected of the number and then holds the latest report from `watchPresence`. The
 * component draws whatever presence it is handed, so the caller can use the same value for its own
 * layout.
 */
import { useEffect, useState } from "react";
import { translateText } from "@/core/texts";
import { getLastSeenTimeFormat } from "@/services/texts/timeLabels";
import { classNames } from "@/ui/kit/classNames";
import { dateAndZone, useByClock } from "@/ui/kit/useByClock";
import { onceSlidIn } from "@/ui/shell/navigation/slide";
import { DetailLine } from "../../header/DetailLine";
import styles from "../../header/header.module.css";
import { expectedPresence, HIDDEN, type Presence, watchPresence } from "./presence";

/** Nobody is asked about somebody without a number. */
export function usePresence(userNumber: string): Presence {
  const [presence, setPresence] = useState(() => expectedPresence(userNumber));
  useEffect(() => {
    if (!userNumber) return;
    const end = onceSlidIn(() => watchPresence(userNumber, setPresence));
    return () => {
      end();
      // Drops the last report together with the watching. Otherwise an old "online" would show
      // again for a moment when the number comes back, as after a block.
      setPresence(expectedPresence(userNumber));
    };
  }, [userNumber]);
  return userNumber ? presence : HIDDEN;
}

/** It keeps its room as long as something may come there, or the name would move. */
export function LastSeenComponent({ presence }: { presence: Presence }) {
  // Called only for the new drawing that it causes: the label depends on the current date and
  // zone, while `since` stays the same.
  useByClock(dateAndZone);
  const isHidden = presence.is === "hidden";
  return (
    <span className={classNames(styles.presence, isHidden && styles.closed)} data-testid="presence">
      {!isHidden && (
        <DetailLine>
          {presence.is === "online" && (
            <span className={styles.online}>{translateText("ONLINE")}</span>
          )}
          {presence.is === "away" && (
            <span className={styles.away}>
              <span className={styles.label}>{`${translateText("LAST_SEEN")} `}</span>
              <span className="one-line">{getLastSeenTimeFormat(presence.since)}</span>
            </span>
          )}
        </DetailLine>
      )}
    </span>
  );
}
