import { useEffect, useState } from "react";
import { inBackground } from "@/core/debugLog";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useChatChange } from "@/ui/kit/useChatChange";
import { isOneToOne } from "@/wire/chatId";
import type { MessageRecord } from "@/wire/records/message";
import { SentDeliverDots } from "../bubbles/marks/BubbleMeta";
import { GroupUserComponent } from "../bubbles/people/GroupUserComponent";
import { isErased } from "../message/states";
import { deliverySteps, memberStatus, stepTimeLabel } from "./delivery";
import styles from "./details.module.css";
import { MessagePreview } from "./MessagePreview";

type Reports = Awaited<ReturnType<typeof dbService.getMessageDeliveryStatus>>;

function Steps({ message }: { message: MessageRecord }) {
  return (
    <ul className={styles.status}>
      {deliverySteps(message).map(({ label, marks, time }) => (
        <li key={label} className={styles.step}>
          <span aria-hidden className={styles.marks}>
            <SentDeliverDots marks={marks} />
          </span>
          <span className={styles.label}>{translateText(label)}</span>
          {time !== null && <time>{stepTimeLabel(time)}</time>}
        </li>
      ))}
    </ul>
  );
}

function Members({ message }: { message: MessageRecord }) {
  const [reports, setReports] = useState<Reports>([]);
  useEffect(() => {
    const reading = dbService.getMessageDeliveryStatus(message).then(setReports);
    inBackground("Reading delivery reports", reading);
  }, [message]);

  return (
    <div className={styles.status} data-testid="groupDetailModal_FlatList_1">
      {reports.map(({ userNumber, status }, index) => (
        <GroupUserComponent
          key={userNumber}
          user={userNumber ?? ""}
          isFromResend
          showDeliveredStatus
          sentStatus={memberStatus(status, message.isMediaDeliveryFailed)}
          isLastIndex={index === reports.length - 1}
        />
      ))}
    </div>
  );
}

/** Where a message stood on its way when the page was opened. */
export function MessageDetailModal(props: PropsOfModal<"messageDetailModal">) {
  const { message, innerView, callBack } = props;
  const { conversationId } = message;

  async function closeIfGone(): Promise<void> {
    const stored = await dbService.getMessagebyCreated(message);
    if (!stored || isErased(stored)) callBack();
  }
  useChatChange(conversationId, closeIfGone);

  return (
    <Screen>
      <SettingHeaderComponent title={translateText("MESSAGE_INFO")} onBack={callBack} />
      <ScrollArea>
        <div className={styles.preview}>
          <MessagePreview message={message} innerView={innerView} maxNoOfLines={2} />
        </div>
        {isOneToOne(conversationId) ? <Steps message={message} /> : <Members message={message} />}
      </ScrollArea>
    </Screen>
  );
}
