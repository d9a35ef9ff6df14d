import { useEffect, useState } from "react";
import { translateText } from "@/core/texts";
import { getLastSeenTimeFormat } from "@/services/texts/timeLabels";
import { dateAndZone, useByClock } from "@/ui/kit/useByClock";
import { onceSlidIn } from "@/ui/shell/navigation/slide";
import styles from "../../header/header.module.css";
import { UNKNOWN, watchPresence } from "./presence";

export function LastSeenComponent({ userNumber }: { userNumber: string }) {
  const [presence, setPresence] = useState(UNKNOWN);
  useEffect(() => onceSlidIn(() => watchPresence(userNumber, setPresence)), [userNumber]);
  useByClock(dateAndZone);

  return (
    <span className={styles.presence} data-testid="presence">
      {presence.is === "online" && <span className={styles.online}>{translateText("ONLINE")}</span>}
      {presence.is === "away" && (
        <span className={styles.away}>
          <span className={styles.label}>{`${translateText("LAST_SEEN")} `}</span>
          <span className="one-line">{getLastSeenTimeFormat(presence.since)}</span>
        </span>
      )}
    </span>
  );
}
