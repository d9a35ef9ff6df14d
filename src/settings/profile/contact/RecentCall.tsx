/*
 * Shows one call record with its kind, its day and time, and how it went from the reader's side.
 */
import { currentUserNumber } from "@/core/account";
import { translateText } from "@/core/texts";
import { returnTimeDaySeperator, returnTimeFormat } from "@/services/texts/timeLabels";
import { classNames } from "@/ui/kit/classNames";
import { Block, Plate } from "@/ui/kit/rows/SettingListItem";
import type { CallLogRecord } from "@/wire/records/callLog";
import styles from "./contact.module.css";

/** The call from which the profile was opened. */
export function RecentCall({ call }: { call: CallLogRecord }) {
  // Direction is judged by the receiver alone: any call not addressed to the own number counts as
  // outgoing.
  const isIncoming = call.receiver === currentUserNumber();
  // A call the reader placed that ends as "missed" is still labelled outgoing and gets no missed
  // styling.
  const isMissed = isIncoming && call.status === "missed";
  const day = returnTimeDaySeperator(call.dateAdded, true);
  const time = returnTimeFormat(call.dateAdded, false, true);
  return (
    <Block>
      <div className={classNames(styles.call, isMissed && styles.missed)}>
        <Plate iconName={call.isAudioCall ? "Call" : "VideoCall"} />
        <p>
          {translateText("CALL_AT", day, time)}
          <small>{translateText(isMissed ? "MISSED" : isIncoming ? "INCOMING" : "OUTGOING")}</small>
        </p>
      </div>
    </Block>
  );
}
