import type { ComponentType } from "react";
import { ifTechSupport, isSpecialNumber } from "@/core/helpers/people";
import { classNames } from "@/ui/kit/classNames";
import type { Composer } from "../composer/composer";
import { InputBar } from "../composer/InputBar";
import { useComposer } from "../composer/useComposer";
import { useIsOfflineLocked } from "../overlays/useIsOfflineLocked";
import { hasWallpaper } from "../overlays/wallpaper";
import { useChat } from "../session/context";
import type { ChatState } from "../session/state";
import {
  AllowanceNote,
  BlockedByFriendBanner,
  BlockedByMeBanner,
  RequestLimitBanner,
  RequestNote,
  UnknownQuonMsgLimitView,
} from "./banners";
import { ChatDeleteFooter } from "./ChatDeleteFooter";
import { ContactPreview } from "./ContactPreview";
import styles from "./footer.module.css";
import { EditedMessage, ReplyingMessage } from "./ReplyingMessage";
import { SupportTemplates } from "./SupportTemplates";
import {
  allowanceLeft,
  showsRequestNote,
  type WritingArea,
  type WritingFacts,
  writingAreaOf,
} from "./writingRules";

const AREAS: Record<WritingArea, ComponentType<{ composer: Composer }>> = {
  composer: InputBar,
  contactCard: ContactPreview,
  selection: ChatDeleteFooter,
  allowanceUsed: UnknownQuonMsgLimitView,
  requestLimit: RequestLimitBanner,
  blockedByMe: BlockedByMeBanner,
  blockedByFriend: BlockedByFriendBanner,
  nothing: () => <div className={styles.spacer} />,
};

function factsOf(state: ChatState): WritingFacts {
  const { otherUser } = state;
  return {
    ...otherUser,
    ...state.limits,
    isNoteToSelf: state.isNoteToSelf,
    isStartedByMe: state.chat.creator === state.me,
    isSpamChat: state.isSpamChat,
    isSpecial: isSpecialNumber(otherUser.userNumber),
    isSupport: ifTechSupport(otherUser.userNumber),
    isEditing: state.editing !== null,
    isSelecting: state.selection !== null,
    hasPendingContact: state.pendingContact !== null,
  };
}

/** It holds the composer, so that the text outlasts whatever stands in the field's place. */
export function ChatFooter() {
  const composer = useComposer();
  const area = useChat((state) => writingAreaOf(factsOf(state)));
  const allowance = useChat((state) => allowanceLeft(factsOf(state)));
  const isRequest = useChat((state) => showsRequestNote(factsOf(state)));
  const isEditing = useChat(({ editing }) => editing !== null);
  const isOnWallpaper = useChat(hasWallpaper);
  const isCovered = useIsOfflineLocked();
  const Area = AREAS[area];

  return (
    <footer
      className={classNames(styles.footer, isOnWallpaper && styles.onWallpaper)}
      data-theme={isOnWallpaper ? "dark" : undefined}
      inert={isCovered}
    >
      {area === "composer" && !isEditing && <SupportTemplates composer={composer} />}
      {allowance > 0 && <AllowanceNote left={allowance} />}
      {isRequest && <RequestNote />}
      {isEditing ? <EditedMessage /> : <ReplyingMessage />}
      <Area composer={composer} />
    </footer>
  );
}
