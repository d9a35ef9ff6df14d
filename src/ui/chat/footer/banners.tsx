/** What the footer says about limits and blocks, above the field or in its place. */
import type { ReactNode } from "react";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Icon } from "@/ui/kit/icons/Icon";
import { formatNumber } from "@/wire/numbers";
import { useChat, useChatSession } from "../session/context";
import { peerName } from "../session/state";
import styles from "./footer.module.css";

/**
 * For the last few messages that may still be sent. Only exactly 1 takes the singular text; 0 or 3
 * take the other, and `left` is handed on to both.
 */
export function AllowanceNote({ left }: { left: number }) {
  const key =
    left === 1
      ? "YOU_CAN_ONLY_SEND_ONE_NUMBER_OF_MESSAGES"
      : "YOU_CAN_ONLY_SEND_N_NUMBER_OF_MESSAGES";
  return <p className={styles.note}>{translateText(key, left)}</p>;
}

export function RequestNote() {
  // Renamed because the field is true while the number may be shown. The note then names the
  // person by formatted number and alias, otherwise by `peerName` alone.
  const { hideQuon: showsNumber, userNumber, userAlias } = useChat((state) => state.otherUser);
  const name = useChat(peerName);
  return (
    <p className={styles.note}>
      {showsNumber
        ? translateText("IF_YOU_REPLY_TO_THIS_CONVERSATION", formatNumber(userNumber), userAlias)
        : translateText("IF_YOU_REPLY_TO_THIS_CONVERSATION_NO_IN_CONTACTS", name)}
    </p>
  );
}

/**
 * The status role makes this a polite live region, so a screen reader can announce the text
 * without the focus moving there.
 */
function Banner({ children }: { children: ReactNode }) {
  return (
    <div role="status" className={styles.banner} data-testid="chatFooter_SafeAreaView_1">
      {children}
    </div>
  );
}

export function UnknownQuonMsgLimitView() {
  return (
    <Banner>
      <p data-testid="chatFooter_Text_11">{translateText("UNKNOWN_MSG_LIMIT")}</p>
    </Banner>
  );
}

/**
 * Names the other person in its text, which the banner for an unknown limit does not.
 */
export function RequestLimitBanner() {
  const name = useChat(peerName);
  return (
    <Banner>
      <p data-testid="chatFooter_Text_11">{translateText("YOU_CAN_ONLY_SEND", name)}</p>
    </Banner>
  );
}

/**
 * The banner doesn't hide itself after the click: `blockContact(false)` runs in the background,
 * and whoever renders the banner decides when it goes.
 */
export function BlockedByMeBanner() {
  const session = useChatSession();
  const name = useChat(peerName);
  return (
    <Banner>
      <p data-testid="chatFooter_Text_8">
        {translateText("YOU_HAVE_BLOCKED_COMPLETE")} <b>{name}</b>
        <br />
        {translateText("YOU_HAVE_BLOCKED_COMPLETE_SECOND")}
      </p>
      <AppButton
        variant="soft"
        compact
        onClick={() => inBackground("Unblocking", session.blockContact(false))}
      >
        {translateText("UNBLOCK")}
      </AppButton>
    </Banner>
  );
}

/**
 * Has no button, unlike the banner for the user's own block: this one is the other side's to lift.
 */
export function BlockedByFriendBanner() {
  const name = useChat(peerName);
  return (
    <Banner>
      <Icon name="BlockedRed" />
      <p data-testid="chatFooter_Text_8">{translateText("NOT_ACCEPTING_MESSAGES", name)}</p>
    </Banner>
  );
}
