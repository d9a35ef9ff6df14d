/** What the footer says about limits and blocks, above the field or in its place. */

import type { ReactNode } from "react";
import { inBackground } from "@/core/debugLog";
import { useIsInSupportTeam } from "@/core/state/supportTeam";
import { translateText } from "@/core/texts";
import { supportAddress } from "@/services/links/addresses";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Icon } from "@/ui/kit/icons/Icon";
import { Sentence } from "@/ui/kit/Sentence";
import { formatNumber } from "@/wire/numbers";
import styles from "../../footer/footer.module.css";
import { peerName } from "../../session/peer";
import { blockContact } from "../contact";
import { usePair, usePairSession } from "../context";
import { writingFactsOf } from "../writingFacts";
import { allowanceLeft, showsRequestNote, type WritingArea, writingAreaOf } from "../writingRules";

/**
 * Expects a number above 0; PairNotes leaves the note out otherwise.
 */
function AllowanceNote({ left }: { left: number }) {
  return (
    <p className={styles.note}>{translateText("YOU_CAN_ONLY_SEND_N_NUMBER_OF_MESSAGES", left)}</p>
  );
}

/**
 * A true hideQuon picks the wording with the formatted number and the alias; otherwise the
 * sentence has only the name from peerName.
 */
function RequestNote() {
  const { hideQuon: showsNumber, userNumber, userAlias } = usePair(({ peer }) => peer.person);
  const name = usePair(peerName);
  return (
    <p className={styles.note}>
      {showsNumber
        ? translateText("IF_YOU_REPLY_TO_THIS_CONVERSATION", formatNumber(userNumber), userAlias)
        : translateText("IF_YOU_REPLY_TO_THIS_CONVERSATION_NO_IN_CONTACTS", name)}
    </p>
  );
}

/**
 * The status role lets screen readers announce the banner when it takes the field's place, without
 * moving the focus.
 */
function Banner({ children }: { children: ReactNode }) {
  return (
    <div role="status" className={styles.banner} data-testid="chatFooter_SafeAreaView_1">
      {children}
    </div>
  );
}

/**
 * Stands for the area "allowanceUsed", where a stranger may be sent nothing more until the facts
 * change. Unlike the request banner it names nobody.
 */
function UnknownQuonMsgLimitView() {
  return (
    <Banner>
      <p data-testid="chatFooter_Text_11">{translateText("UNKNOWN_MSG_LIMIT")}</p>
    </Banner>
  );
}

function RequestLimitBanner() {
  const name = usePair(peerName);
  return (
    <Banner>
      <p data-testid="chatFooter_Text_11">{translateText("YOU_CAN_ONLY_SEND", name)}</p>
    </Banner>
  );
}

/**
 * Calls blockContact without the second argument, which the stranger's card sets to true in order
 * to block. Once the block is gone from the state, ClosedBanner picks another area by itself.
 */
function BlockedByMeBanner() {
  const session = usePairSession();
  const name = usePair(peerName);
  return (
    <Banner>
      <p data-testid="chatFooter_Text_8">
        <Sentence text="YOU_HAVE_BLOCKED_COMPLETE" parts={[<b key="name">{name}</b>]} />
        <br />
        {translateText("YOU_HAVE_BLOCKED_COMPLETE_SECOND")}
      </p>
      <AppButton
        variant="soft"
        compact
        onClick={() => inBackground("Unblocking", blockContact(session))}
      >
        {translateText("UNBLOCK")}
      </AppButton>
    </Banner>
  );
}

function BlockedByFriendBanner() {
  const name = usePair(peerName);
  return (
    <Banner>
      <Icon name="BlockedRed" />
      <p data-testid="chatFooter_Text_8">{translateText("NOT_ACCEPTING_MESSAGES", name)}</p>
    </Banner>
  );
}

/** Nobody reads the support account's chat, so the banner names the way that somebody does read. */
function SupportBanner() {
  const address = supportAddress();
  return (
    <Banner>
      <a href={`mailto:${address}`}>{address}</a>
    </Banner>
  );
}

/**
 * The two notes are decided apart from each other, so both can show at once, as with a stranger's
 * request that still has messages left. The allowance is compared with 0 because React would print
 * a bare 0 as text.
 */
export function PairNotes() {
  const allowance = usePair((state) => allowanceLeft(writingFactsOf(state)));
  const isRequest = usePair((state) => showsRequestNote(writingFactsOf(state)));
  return (
    <>
      {allowance > 0 && <AllowanceNote left={allowance} />}
      {isRequest && <RequestNote />}
    </>
  );
}

/**
 * Only closed areas with something to say are listed; the rest fall back to the spacer in
 * ClosedBanner. The elements are made once for the module, which works because each reads the pair
 * in its own hooks when it is rendered.
 */
const BANNERS: Partial<Record<WritingArea, ReactNode>> = {
  allowanceUsed: <UnknownQuonMsgLimitView />,
  requestLimit: <RequestLimitBanner />,
  blockedByMe: <BlockedByMeBanner />,
  blockedByFriend: <BlockedByFriendBanner />,
};

/**
 * "nothing" has no entry in the table, so the support team's address is chosen before the lookup.
 * An official account outside that team gets the empty spacer, as do areas such as "selection".
 */
export function ClosedBanner() {
  const area = usePair((state) => writingAreaOf(writingFactsOf(state)));
  const isSupport = useIsInSupportTeam(usePair(({ peer }) => peer.person.userNumber));
  if (area === "nothing" && isSupport) return <SupportBanner />;
  return BANNERS[area] ?? <div className={styles.spacer} />;
}
