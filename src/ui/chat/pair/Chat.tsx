/*
 * Assembles the screen of a chat with one partner. It creates a session, offers it through
 * PairContext and hands it to ChatScreen along with a fixed set of parts for the header, the
 * message area, the footer and the covers. The parts get no props; the invitation, for one, reads
 * its state through usePair, so they must be rendered inside the provider.
 */
import { useState } from "react";
import { isSpecialNumber } from "@/core/helpers/people";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { EmptyChatMessageComponent } from "../intro/EmptyChatMessageComponent";
import type { KindParts } from "../screen/ChatLayout";
import { ChatScreen } from "../screen/ChatScreen";
import { PairContext, usePair } from "./context";
import { PairActions } from "./header/PairActions";
import { PairTitle } from "./header/PairTitle";
import { createPairSession } from "./kind";
import { OfflineLockedChatView } from "./locks/OfflineLockedChatView";
import { ScreenshotLock } from "./locks/ScreenshotLock";
import { isPartnerBlocked } from "./state";
import { ClosedBanner, PairNotes } from "./views/banners";
import { ChatServerSlot } from "./views/ChatServerSlot";
import { TypingIndicator } from "./views/TypingIndicator";
import { UnknownContactChatHeader } from "./views/UnknownContactChatHeader";

function Invitation() {
  const isShown = usePair((state) => {
    const isOfficial = isSpecialNumber(state.peer.person.userNumber);
    return !isPartnerBlocked(state) && !isOfficial && !state.isNoteToSelf;
  });
  return isShown && <EmptyChatMessageComponent />;
}

/**
 * Built once and shared by all chats, so nothing that belongs to a single chat may be put in here.
 */
const PARTS: KindParts = {
  title: <PairTitle />,
  actions: <PairActions />,
  aboveMessages: (
    <>
      <ChatServerSlot />
      <UnknownContactChatHeader />
    </>
  ),
  whileEmpty: <Invitation />,
  belowMessages: <TypingIndicator />,
  footerNotes: <PairNotes />,
  closedFooter: <ClosedBanner />,
  covers: (
    <>
      <OfflineLockedChatView />
      <ScreenshotLock />
    </>
  ),
};

/** A one-to-one chat, or the note to self. */
export function Chat({ params }: ScreenProps<"chat">) {
  // The initialiser runs on mounting only, so the session survives re-rendering, and params that
  // change later don't create a new one.
  const [session] = useState(() => createPairSession(params));
  return (
    <PairContext value={session}>
      <ChatScreen session={session} parts={PARTS} />
    </PairContext>
  );
}
