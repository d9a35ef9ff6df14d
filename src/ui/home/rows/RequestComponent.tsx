/*
 * Draws a chat request with buttons to accept or decline it. Both buttons go through `answer`,
 * which allows one answer at a time and shows the loader on the pressed button. Accepting may lead
 * on into the chat by way of `open`, which a press on the row itself also uses. The parent learns
 * of the outcome through `callback`.
 */
import dayjs from "dayjs";
import { useState } from "react";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { watchChatInFront } from "@/core/state/chatInFront";
import { translateText } from "@/core/texts";
import { getLastMessageForChatInPreferences } from "@/db/conversations/entries";
import { getFriendInPreferences } from "@/db/profiles/preferenceCopy";
import { attempt } from "@/ui/kit/attempt";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { takingAway } from "@/ui/kit/gestures/doubleTap";
import { ListRow } from "@/ui/kit/rows/ListRow";
import { formatNumber, padNumber } from "@/wire/numbers";
import { type FriendFields, friendProfileFrom } from "@/wire/records/friend";
import { homeDeeds, openTapped } from "../homeDeeds";
import styles from "./rows.module.css";

interface RequestProps {
  chatId: string;
  user: FriendFields;
  /** The request was accepted or declined. */
  callback?: (userNumber: string) => void;
}

type Answer = "accept" | "decline";

/** A chat that a stranger began. A press beside the buttons opens it without deciding. */
export function RequestComponent({ chatId, user, callback }: RequestProps) {
  // Holds which answer is under way, so that the loader appears on that button; undefined means
  // none.
  const [busy, setBusy] = useState<Answer>();
  const requester = friendProfileFrom(user);
  const { userNumber, userAlias } = requester;
  const quon = formatNumber(padNumber(userNumber));
  // Missing when no last message is kept for the chat, and then the row has no date.
  const time = getLastMessageForChatInPreferences(chatId)?.time;

  async function open(button?: Element): Promise<void> {
    // Looked up at the time of opening, since a stored profile may have appeared after the row was
    // drawn. The requester's own fields serve if there is none.
    const friend = getFriendInPreferences(userNumber) ?? requester;
    await openTapped(button, async (deeds) => {
      await deeds.openQuickChat(chatId, friend);
      // Runs after the chat has opened, so a failed opening leaves the request in the list.
      globalState.spamMessages = globalState.spamMessages.filter((chat) => chat.chatId !== chatId);
    });
  }

  const answers = {
    async accept() {
      // Has to be taken before the wait. The user may turn to another chat meanwhile, and the
      // accepted one shouldn't then push itself in front.
      const isWanted = watchChatInFront();
      // A falsy answer ends it here: the parent isn't told and the chat isn't opened.
      if (!(await homeDeeds.ask((deeds) => deeds.acceptRequest(userNumber)))) return;
      callback?.(userNumber);
      if (isWanted()) await open();
    },
    // Unlike accepting, this ignores what the deed returns; the parent is told unless it throws.
    async decline() {
      await homeDeeds.ask((deeds) => deeds.eraseChatForMe(chatId));
      callback?.(userNumber);
    },
  };

  async function answer(choice: Answer): Promise<void> {
    // A second press, on either button, is dropped while the first answer is under way.
    if (busy) return;
    setBusy(choice);
    await attempt("Answering a request", answers[choice]);
    setBusy(undefined);
  }

  return (
    <ListRow
      data-testid={`requestRow_${chatId}`}
      className={styles.request}
      leading={<FirstCharComponent user={requester} size={46} />}
      title={userAlias || quon}
      subtitle={
        <span className={styles.requestLines}>
          <span className="quon one-line">{quon}</span>
          {time && <small>{dayjs(Number(time)).format("DD/MM/YYYY")}</small>}
        </span>
      }
      actions={
        <>
          <AppButton
            compact
            className={styles.answer}
            showLoader={busy === "accept"}
            onClick={takingAway(() => answer("accept"))}
          >
            {translateText("ACCEPT")}
          </AppButton>
          <AppButton
            compact
            variant="soft"
            className={styles.decline}
            showLoader={busy === "decline"}
            onClick={takingAway(() => answer("decline"))}
          >
            {translateText("DECLINE")}
          </AppButton>
        </>
      }
      onClick={({ currentTarget }) => inBackground("Opening a request", open(currentTarget))}
    />
  );
}
