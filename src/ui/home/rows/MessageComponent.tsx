/*
 * Draws one conversation as a row and turns the gestures on it into actions. `useRowState` and
 * `usePartner` supply what is shown, while the store holds the selection that the rows share.
 * While selecting, a tap toggles the row instead of opening the chat, and swiping is disabled.
 * Opening a chat and marking a touch go through `homeDeeds`, and the swipe menus come from
 * `rowActions`.
 */
import type { MouseEvent } from "react";
import { corvelService } from "@/core/corvel";
import {
  addSelectedConversation,
  appStore,
  removeSelectedConversation,
  updateConversationSelection,
  useAppSelector,
} from "@/core/store";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { isMuteOn } from "@/messaging/chats/muted";
import { chatListTime } from "@/services/texts/timeLabels";
import { attempt } from "@/ui/kit/attempt";
import { classNames } from "@/ui/kit/classNames";
import { AnimatedRadioButton } from "@/ui/kit/fields/AnimatedRadioButton";
import { Icon } from "@/ui/kit/icons/Icon";
import { JoinedLines } from "@/ui/kit/JoinedLines";
import { Badge, Dot } from "@/ui/kit/marks/Badge";
import { ListRow } from "@/ui/kit/rows/ListRow";
import { SwipeRow } from "@/ui/kit/rows/SwipeRow";
import { dateAndZone, useByClock } from "@/ui/kit/useByClock";
import type { ConversationRecord } from "@/wire/records/conversation";
import { homeDeeds, openTapped } from "../homeDeeds";
import { chatTitle, isNoteToSelf, partnerOf } from "../partner";
import { ChatAvatar } from "./ChatAvatar";
import { rowActions } from "./rowActions";
import type { Preview } from "./rowLine";
import type { RowState } from "./rowState";
import styles from "./rows.module.css";
import { usePartner, useRowState } from "./useRowState";

const LARGEST_COUNT = 999;

interface MessageComponentProps {
  chat: ConversationRecord;
  isFromMessageHome?: boolean;
  /** An action of the row may have changed what its list holds. */
  callback?: () => void;
}

/**
 * The tone always styles the icon, but it reaches the text for a draft alone; a missed call keeps
 * its words in the normal look.
 */
function PreviewLine({ text, icon, tone }: Preview) {
  const look = tone && styles[tone];
  return (
    <>
      {icon && <Icon name={icon} className={classNames(styles.previewIcon, look)} />}
      <span
        dir="auto"
        className={classNames(styles.previewText, "one-line", tone === "draft" && look)}
      >
        <JoinedLines text={text} />
      </span>
    </>
  );
}

/**
 * The number and the dot exclude each other: the dot is drawn only when nothing is counted as
 * unread.
 */
function Marks({ chat, hasDot, unreadCount, isMuted }: RowState & { isMuted: boolean }) {
  // 999 is shown as it is, 1000 becomes "999+".
  const count = unreadCount > LARGEST_COUNT ? `${LARGEST_COUNT}+` : unreadCount;
  return (
    <>
      {chat.isFavorite && <Icon name="favoriteFilled" label={translateText("MARK_FAVORITE")} />}
      {chat.chatPinTime && <Icon name="pinned" label={translateText("MARK_PINNED")} />}
      {isMuted && <Icon name="muted" label={translateText("MARK_MUTED")} />}
      {unreadCount > 0 && (
        <>
          <Badge variant="unread" count={count} data-testid="unreadCount" />
          <span className="unseen">{translateText("MARK_UNREAD")}</span>
        </>
      )}
      {unreadCount === 0 && hasDot && (
        <Dot label={translateText("HAS_NEWS")} className={styles.news} />
      )}
    </>
  );
}

/** A conversation in a list. A tap opens it, a long press starts selecting, a swipe shows its menus. */
export function MessageComponent({ chat, isFromMessageHome, callback }: MessageComponentProps) {
  const { chatId } = chat;
  const row = useRowState(chat);
  const friend = usePartner(chatId);
  const name = chatTitle(row.chat, friend);
  // The result isn't used. The call makes the row redraw when the date or the time zone changes,
  // since the time label depends on both.
  useByClock(dateAndZone);
  // Read by the clock because a mute can run out without any change to the chat.
  const isMuted = useByClock(() => isMuteOn(row.chat));
  // Groups can't be selected, nor can rows outside the message home.
  const isSelectable = isFromMessageHome && !chat.isGroup;
  // The hook stands on the left of `&&` on purpose. With `isSelectable` first, the hook would be
  // skipped for some renders and React's order of hooks would break.
  const isSelecting =
    useAppSelector((state) => state.conversationSelection.isSelection) && isSelectable;
  // Despite its name, `selectionArray` is looked up by key, with the chat id as the key.
  const isSelected = useAppSelector(
    (state) => chatId in state.conversationSelection.selectionArray,
  );

  function open({ currentTarget }: MouseEvent): void {
    // Stands in while the partner's profile isn't there, so that the chat can be opened with just
    // a number and the name on the row.
    const stranger = { userNumber: partnerOf(chatId) ?? "", userName: name };
    const partner = isNoteToSelf(chatId) ? corvelService.get() : (friend ?? stranger);
    // The opening starts within the click itself; `attempt` below is handed a promise that is
    // already under way.
    const opening = openTapped(currentTarget, (deeds) =>
      chat.isGroup
        ? deeds.openQuickGroupChat(chatId)
        : deeds.openQuickChat(chatId, partner, { isFromMessageHome }),
    );
    void attempt("Opening a chat", () => opening);
  }

  function toggleSelected(): void {
    appStore.dispatch(
      isSelected ? removeSelectedConversation(chatId) : addSelectedConversation(chat),
    );
  }

  // The mode is switched on first, then the pressed row is toggled, so selecting begins with this
  // chat already chosen.
  function startSelecting(): void {
    device.vibration.smallVibrateHeptic("keyTap");
    appStore.dispatch(updateConversationSelection(true));
    toggleSelected();
  }

  // `aria-pressed` is left out unless selecting, because outside of it the row is no toggle. A
  // time of 0 means there is none to show. The pointer handler runs before the click and does
  // nothing if the deeds aren't loaded yet.
  return (
    <SwipeRow
      label={name}
      disabled={isSelecting}
      isTimed={row.time > 0}
      {...rowActions(row.chat, friend, callback)}
    >
      <ListRow
        data-testid={`chatRow_${chatId}`}
        className={classNames(isSelecting && styles.selecting)}
        aria-pressed={isSelecting ? isSelected : undefined}
        leading={
          <>
            {isSelecting && <AnimatedRadioButton isSelected={isSelected} />}
            <ChatAvatar chat={row.chat} friend={friend} />
          </>
        }
        title={name}
        time={row.time > 0 && chatListTime(row.time)}
        subtitle={<PreviewLine {...row.preview} />}
        marks={<Marks {...row} isMuted={isMuted} />}
        unread={row.unreadCount > 0}
        onPointerDownCapture={
          isSelecting ? undefined : () => homeDeeds.ifLoaded()?.readTouched(chatId)
        }
        onClick={isSelecting ? toggleSelected : open}
        onLongPress={isSelectable ? startSelecting : undefined}
      />
    </SwipeRow>
  );
}
