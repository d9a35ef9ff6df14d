/*
 * Shows the cover over a pair chat that a screenshot has locked, in one of two forms that share a
 * frame. The exported component picks the form from the pair state: the member who can lift the
 * lock gets a button for it and sees the partner's requests, while the locked-out member gets a
 * button to ask. Both buttons hand the session to the handlers in unblocking, which change the
 * stored chat and reload the session, so the views keep no state of their own.
 */
import { type ReactNode, useEffect } from "react";
import { type TextKey, translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Icon } from "@/ui/kit/icons/Icon";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { dismissKeyboard } from "@/ui/shell/keyboard";
import { useCoversMessages } from "../../session/context";
import { peerName } from "../../session/peer";
import { isLockedForMe } from "../../session/state";
import { usePair, usePairSession } from "../context";
import { isLockedForPartner } from "../state";
import styles from "./ScreenshotLock.module.css";
import { handleRequestUnblock, handleUnlockConversation } from "./unblocking";

function LockCover({ description, children }: { description: TextKey; children: ReactNode }) {
  const session = usePairSession();
  // A constant will do, because this frame is mounted only while a lock is to be shown.
  useCoversMessages(true);
  useEffect(() => {
    // Read at the time of the effect and not subscribed to, so a chat that comes to the front
    // later doesn't close the keyboard again.
    if (session.get().isInFront) dismissKeyboard();
  }, [session]);

  return (
    <section className={styles.cover} data-testid="screenshotLock">
      <div className={styles.picture}>
        <Engraving icon="Message-01" size={150} />
        <Icon name="lock-closed" className={styles.padlock} />
      </div>
      <div role="alert">
        <h2>{translateText("CONV_BLOCKED_TITLE")}</h2>
        <p className={styles.description}>{translateText(description)}</p>
      </div>
      {children}
    </section>
  );
}

/** For the member who took the screenshot. */
function BlockedConversationView() {
  const session = usePairSession();
  const name = usePair(peerName);
  // Any count above zero disables the button, so a member can ask once, until lifting the lock
  // resets the count.
  const isRequestSent = usePair(({ chat, me }) => Boolean(chat.ssUnblockRequestFor[me]));
  return (
    <LockCover description="CONV_BLOCKED_DESC">
      <p className={styles.pill}>
        <Icon name="lock-closed" size={14} />
        {translateText("ONLY_WORD", name)}
      </p>
      <AppButton
        variant="soft"
        iconName={isRequestSent ? "checkmark-circle" : "lock-open"}
        disabled={isRequestSent}
        className={styles.action}
        onClick={() => void handleRequestUnblock(session)}
      >
        {translateText(isRequestSent ? "UNBLOCK_REQUEST_SENT" : "REQUEST_TO_UNBLOCK")}
      </AppButton>
    </LockCover>
  );
}

/** For the member whose setting locked the other out. */
function BlockingConversationView() {
  const session = usePairSession();
  const name = usePair(peerName);
  // Undefined or 0 shows no line, 1 shows the sentence alone, and 3 adds "· 3x" to it.
  const count = usePair(({ chat, peer }) => chat.ssUnblockRequestFor[peer.person.userNumber]);
  return (
    <LockCover description="CONV_BLOCKED_BY_SS_DESC">
      {count ? (
        <p role="status" className={styles.request}>
          {translateText("USER_REQUESTED_TO_UNBLOCK", name)}
          {count > 1 && ` · ${count}x`}
        </p>
      ) : null}
      <AppButton
        iconName="lock-open"
        className={styles.action}
        onClick={() => void handleUnlockConversation(session)}
      >
        {translateText("UNBLOCK_CONVERSATION")}
      </AppButton>
    </LockCover>
  );
}

/** When each has locked the other out, the view that can end a lock comes first. */
export function ScreenshotLock() {
  // Both flags are read before the first return, as hooks may not be called conditionally.
  const isBlocking = usePair(isLockedForPartner);
  const isBlocked = usePair(isLockedForMe);
  if (isBlocking) return <BlockingConversationView />;
  return isBlocked ? <BlockedConversationView /> : null;
}
