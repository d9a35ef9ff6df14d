/*
 * Lays out what the photo and video previews share: header, stage, send options, caption bar and
 * send button. The choosing object carries recipients, offer and choices, and is handed on to the
 * option views, so they all act on the same state. The caption and the medium belong to the caller
 * and come in as props. The frame itself only remembers which button the disappearing menu hangs
 * from.
 */
import { type ReactNode, useState } from "react";
import { currentUserNumber } from "@/core/account";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { Icon } from "@/ui/kit/icons/Icon";
import { dismissKeyboard } from "@/ui/shell/keyboard";
import { MediaCaptionBar } from "./MediaCaptionBar";
import { isNoteToSelf, type Recipients } from "./offer";
import { CenterToast } from "./options/CenterToast";
import { DisappearingMenu } from "./options/DisappearingMenu";
import { MediaSendOptions } from "./options/MediaSendOptions";
import { ViewOnceBadge } from "./options/ViewOnceBadge";
import styles from "./preview.module.css";
import type { Choosing } from "./useSendChoices";

/**
 * Names each chat that the medium goes to, or the single recipient. A note to self leaves the row
 * empty but still in place, as the container is rendered either way.
 */
export function RecipientChips({ to }: { to: Recipients }) {
  const names = to.kind === "chats" ? to.selectedContactNames : [to.name];
  return (
    <div className={styles.chips}>
      {!isNoteToSelf(to, currentUserNumber()) &&
        names.map((name, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two chats may have one name, and none moves
          <span key={place} className={styles.chip}>
            <Icon name="arrow-forward" size={14} label={translateText("GOES_TO")} />
            <span className="one-line">{name}</span>
          </span>
        ))}
    </div>
  );
}

interface FrameProps {
  choosing: Choosing;
  caption: string;
  onCaptionChange(text: string): void;
  onSend(): void;
  /**
   * May be undefined, and then goes to the close button as it is.
   */
  onClose: (() => void) | undefined;
  /** At the header's end, under the medium, and before the caption. */
  tools?: ReactNode;
  strip?: ReactNode;
  lead?: ReactNode;
  children: ReactNode;
}

/** All that the previews of photos and of a video have in common. Dark in both themes. */
export function PreviewFrame({ choosing, ...props }: FrameProps) {
  const { to, offer, showViewOnce, choices, notice } = choosing;
  // Anchor and open flag in one: the menu is shown while there is an element, and closing sets it
  // back to undefined.
  const [menuAnchor, setMenuAnchor] = useState<HTMLElement>();

  // Reached only through the caption bar's button, so an offer without a caption has no way to
  // this menu. The button passes itself along as the anchor.
  function openDisappearingMenu(button: HTMLElement): void {
    dismissKeyboard();
    setMenuAnchor(button);
  }

  // The notice is keyed by its trigger, so a new trigger mounts a fresh toast even if the words
  // are the same. The send button stands outside the caption condition, which keeps sending
  // possible where no caption is offered.
  return (
    <div data-theme="dark" className={styles.preview}>
      <h1 className="unseen">{translateText("PREVIEW")}</h1>
      <header className={styles.header}>
        <IconButton name="close" size={20} label={translateText("CLOSE")} onClick={props.onClose} />
        <RecipientChips to={to} />
        {showViewOnce && <ViewOnceBadge choosing={choosing} />}
        {props.tools}
      </header>
      <div className={styles.stage}>
        {props.children}
        {notice && <CenterToast key={notice.trigger} {...notice} />}
      </div>
      {props.strip}
      <MediaSendOptions choosing={choosing} />
      <footer className={styles.footer}>
        {props.lead}
        {offer.caption && (
          <MediaCaptionBar
            // What is viewed once has no caption. The words are there again once it isn't.
            value={choices.viewOnce ? "" : props.caption}
            onChangeText={props.onCaptionChange}
            onSend={props.onSend}
            viewOnce={choices.viewOnce}
            bubbleDuration={choices.bubbleDuration}
            onFadePress={offer.timers || showViewOnce ? openDisappearingMenu : undefined}
          />
        )}
        <IconButton
          name="Send-01"
          size={20}
          label={translateText("SEND")}
          className={styles.send}
          onClick={props.onSend}
        />
      </footer>
      {menuAnchor && (
        <DisappearingMenu
          choosing={choosing}
          anchor={menuAnchor}
          onClose={() => setMenuAnchor(undefined)}
        />
      )}
    </div>
  );
}
