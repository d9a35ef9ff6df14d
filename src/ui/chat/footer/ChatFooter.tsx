import type { ComponentType } from "react";
import { classNames } from "@/ui/kit/classNames";
import type { Composer } from "../composer/composer";
import { InputBar } from "../composer/InputBar";
import { useComposer } from "../composer/useComposer";
import { hasWallpaper } from "../overlays/wallpaper";
import { useChat } from "../session/context";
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
import { writingFactsOf } from "./writingFacts";
import { allowanceLeft, showsRequestNote, type WritingArea, writingAreaOf } from "./writingRules";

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

/** It holds the composer, so that the text outlasts whatever stands in the field's place. */
export function ChatFooter() {
  const composer = useComposer();
  const area = useChat((state) => writingAreaOf(writingFactsOf(state)));
  const allowance = useChat((state) => allowanceLeft(writingFactsOf(state)));
  const isRequest = useChat((state) => showsRequestNote(writingFactsOf(state)));
  const isEditing = useChat(({ editing }) => editing !== null);
  const isOnWallpaper = useChat(hasWallpaper);
  // Editing covers the messages, but not the field in which it is done.
  const isCovered = useChat(({ covers, editing }) => covers > (editing ? 1 : 0));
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
