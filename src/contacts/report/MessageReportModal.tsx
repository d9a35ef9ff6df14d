/*
 * Shows the sheet of actions against a message's sender: report and block, report and terminate,
 * or just block. The sheet does none of this itself; each row passes the sender's user number to a
 * function from `reportActions`, and the close button calls `callBack`.
 */
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { GroupOptionItem, OptionGroup } from "@/ui/kit/rows/GroupOptionItem";
import { formatNumber } from "@/wire/numbers";
import type { MessageRecord } from "@/wire/records/message";
import styles from "./report.module.css";
import { askToBlock, reportAndBlock, reportAndTerminate } from "./reportActions";

declare module "@/core/modals" {
  interface ModalProps {
    MessageReportModal: { reportedMsg: MessageRecord; callBack(): void };
  }
}

/**
 * The rows appear in this order. Each `act` must accept a user number as its first argument, and
 * `as const` keeps the texts as literal keys for `translateText`.
 */
const CHOICES = [
  { text: "REPORT_AND_BLOCK", icon: "Report", act: reportAndBlock },
  { text: "REPORT_AND_TERMINATE", icon: "Report", act: reportAndTerminate },
  { text: "BLOCK", icon: "BlockedRed", act: askToBlock },
] as const;

/** What can be done about the sender of a message. */
export function MessageReportModal({ reportedMsg, callBack }: PropsOfModal<"MessageReportModal">) {
  const { user: userNumber } = reportedMsg;
  const sender = dbService.getFriendInPreferences(userNumber);
  // A contact goes by the name saved for them, anyone else by their alias. If that is empty or the
  // sender has no record, the title shows the formatted number.
  const name = sender?.isInMyContacts ? sender.userName : sender?.userAlias;
  return (
    <div className={styles.sheet}>
      <h2 className={styles.title}>
        {translateText("REPORT_NAMED", name || formatNumber(userNumber))}
      </h2>
      <OptionGroup className={styles.choices}>
        {CHOICES.map(({ text, icon, act }) => (
          <GroupOptionItem
            key={text}
            buttonText={translateText(text)}
            iconName={icon}
            destructive={text === "BLOCK"}
            onClick={() => act(userNumber)}
          />
        ))}
      </OptionGroup>
      <AppButton variant="soft" onClick={() => callBack()}>
        {translateText("CLOSE")}
      </AppButton>
    </div>
  );
}
