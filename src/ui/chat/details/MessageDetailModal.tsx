/*
 * Shows a message and how far it has come. A one-to-one chat gets the steps of the message itself,
 * while any other chat gets a row for each member, read from the database after the first
 * rendering. The page watches its conversation and closes when the message is gone or erased.
 */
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
import { deliverySteps, deliveryToMembers, stepTimeLabel, waitsForFirst } from "./delivery";
import styles from "./details.module.css";
import { MessagePreview } from "./MessagePreview";

/**
 * deliverySteps gives its rows whether they are reached or not, and a null time only leaves out
 * the time element. A message created at 1 and sent at 2, but not delivered, shows three rows, the
 * last without a time.
 */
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

/** The steps stand in where nobody is known to whom the message went, as on a phone that was restored. */
function Members({ message }: { message: MessageRecord }) {
  // Undefined until the read has ended, which is not the same as an empty list: meanwhile the
  // list's frame stands empty, and the steps don't flash up before the members.
  const [members, setMembers] = useState<Awaited<ReturnType<typeof deliveryToMembers>>>();
  const [isWaiting, setWaiting] = useState(false);
  useEffect(() => {
    async function read(): Promise<void> {
      const found = await deliveryToMembers(message);
      // Asked only when no member was found, as the note has no place beside a list. It is set
      // ahead of the members, so the steps don't come up before a note that is due.
      setWaiting(found.length === 0 && (await waitsForFirst(message)));
      setMembers(found);
    }
    inBackground("Reading delivery reports", read());
  }, [message]);

  if (members?.length === 0) {
    return (
      <>
        <Steps message={message} />
        {isWaiting && <p className={styles.note}>{translateText("GROUP_ALONE")}</p>}
      </>
    );
  }
  return (
    <div className={styles.status} data-testid="groupDetailModal_FlatList_1">
      {members?.map(({ userNumber, status }, index) => (
        <GroupUserComponent
          key={userNumber}
          user={userNumber}
          isFromResend
          showDeliveredStatus
          sentStatus={status}
          isLastIndex={index === members.length - 1}
        />
      ))}
    </div>
  );
}

/** Where a message stood on its way when the page was opened. */
export function MessageDetailModal(props: PropsOfModal<"messageDetailModal">) {
  const { message, innerView, callBack } = props;
  const { conversationId } = message;

  // Runs on a change in the conversation and looks the message up afresh, since the message in the
  // props stays as it was at opening.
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
