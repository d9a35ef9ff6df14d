import type { ReactNode } from "react";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { deleteInfoMessages } from "@/messaging/chats/housekeeping";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { takingAway } from "@/ui/kit/gestures/doubleTap";
import { Icon, type IconName } from "@/ui/kit/icons/Icon";
import type { MessageRecord } from "@/wire/records/message";
import styles from "./notices.module.css";

interface CrossProps {
  message: MessageRecord;
  erase?: (message: MessageRecord) => Promise<void>;
}

/** Removes one notice from this phone, without asking. */
export function EraseMessageCross({ message, erase = deleteInfoMessages }: CrossProps) {
  return (
    <IconButton
      name="close"
      size={12}
      label={translateText("REMOVE_NOTICE")}
      className={styles.cross}
      onClick={takingAway(() => inBackground("Removing a notice", erase(message)))}
    />
  );
}

interface NoticeProps {
  icon?: IconName;
  /** Yellow or orange for what disappears, red for a missed call. */
  tone?: "fading" | "missed" | undefined;
  /** What stands after the text. */
  end?: ReactNode;
  textId?: string;
  children: ReactNode;
}

/** The centred pill of something that happened in the chat. */
export function Notice({ icon, tone, end, textId = "screenShot_Text_1", children }: NoticeProps) {
  return (
    <div className={classNames(styles.notice, tone && styles[tone])}>
      {icon && <Icon name={icon} size={16} className={styles.sign} />}
      <p data-testid={textId}>{children}</p>
      {end}
    </div>
  );
}
