/*
 * Draws one call of the log as a list row, with its wording, icon and tone taken from
 * callLineOf(). The row has two modes. Normally a tap opens the details and a long press begins a
 * selection; while editing, a tap toggles the call, and both the info button and the long press
 * are gone. The row holds no state of its own: the parent owns the selection and passes it in.
 */
import { memo } from "react";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { device } from "@/device";
import { chatListTime } from "@/services/texts/timeLabels";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { AnimatedRadioButton } from "@/ui/kit/fields/AnimatedRadioButton";
import { Icon } from "@/ui/kit/icons/Icon";
import { ListRow } from "@/ui/kit/rows/ListRow";
import { dateAndZone, useByClock } from "@/ui/kit/useByClock";
import { formatNumber } from "@/wire/numbers";
import type { CallLogRecord } from "@/wire/records/callLog";
import { callLineOf } from "./callLines";
import styles from "./log.module.css";

interface CallLogItemProps {
  item: CallLogRecord;
  isEditing: boolean;
  isSelected: boolean;
  onToggle(call: CallLogRecord): void;
  showDetail(call: CallLogRecord): void;
}

/**
 * Memoized, so selecting one call need not redraw the others, as long as the parent passes the
 * same functions and records.
 */
export const CallLogItem = memo(function CallLogItem(props: CallLogItemProps) {
  const { item, isEditing, isSelected, onToggle, showDetail } = props;
  const { number, name, text, icon, tone } = callLineOf(item);
  // Somebody who isn't a friend has no profile here, so the avatar falls back to the number and
  // name in the log.
  const friend = dbService.getFriendInPreferences(number);
  // The time label depends on the date and zone, which can change while the props stay the same.
  useByClock(dateAndZone);

  function beginSelecting(): void {
    device.vibration.smallVibrate("keyTap");
    onToggle(item);
  }

  // aria-pressed is left out unless editing, as the row is a toggle only then. A call without a
  // name shows its formatted number as the title.
  return (
    <ListRow
      className={classNames(styles.row, isEditing && styles.editing, styles[tone])}
      data-testid={`callLogItem_${item.logId}`}
      aria-pressed={isEditing ? isSelected : undefined}
      leading={
        <>
          {isEditing && <AnimatedRadioButton isSelected={isSelected} />}
          <FirstCharComponent user={friend ?? { userNumber: number, userAlias: name }} size={45} />
        </>
      }
      title={name || <span className="quon">{formatNumber(number)}</span>}
      time={chatListTime(item.dateAdded)}
      subtitle={
        <>
          <Icon name={icon} size={16} className={styles.kind} />
          <span className="one-line">{text}</span>
        </>
      }
      actions={
        !isEditing && (
          <IconButton
            name="info"
            variant="accent"
            label={translateText("CALL_DETAILS", name)}
            onClick={() => showDetail(item)}
          />
        )
      }
      onClick={() => (isEditing ? onToggle(item) : showDetail(item))}
      onLongPress={isEditing ? undefined : beginSelecting}
    />
  );
});
