/*
 * Ties a session that its caller has made to the life of the screen, and passes the caller's parts
 * on to the layout. Following begins on mounting, coming to the front on focus, and release on
 * removal.
 */
import { useEffect } from "react";
import { inBackground } from "@/core/debugLog";
import { oncePainted } from "@/ui/kit/oncePainted";
import { useBackHandler, useBeforeRemove, useQuietFocusEffect } from "@/ui/shell/navigation/place";
import { ChatContext } from "../session/context";
import { attend, bringToFront, releaseChat } from "../session/inFront";
import { followChat } from "../session/liveEvents";
import { sendWaitingCard } from "../session/sending";
import type { ChatSession } from "../session/types";
import { ChatLayout, type KindParts } from "./ChatLayout";

/** A chat of either kind. The session stays the same for as long as the screen is mounted. */
export function ChatScreen({ session, parts }: { session: ChatSession; parts: KindParts }) {
  // Depends on the session alone, so new parts neither send the card nor follow the chat again.
  // What followChat returns is the effect's cleanup.
  useEffect(() => {
    inBackground("Sending a shared card", sendWaitingCard(session));
    return followChat(session);
  }, [session]);
  useQuietFocusEffect(() => bringToFront(session));
  useQuietFocusEffect(() => oncePainted(() => attend(session)));
  useBeforeRemove(() => releaseChat(session));
  useBackHandler((source) => {
    session.goBack(source);
    return true;
  });

  return (
    <ChatContext value={session}>
      <ChatLayout parts={parts} />
    </ChatContext>
  );
}
