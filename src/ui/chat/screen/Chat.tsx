/*
 * Makes the session of a chat and ties it to the life of the screen: it is followed while mounted,
 * brought to the front on focus and released on removal. The parts below reach it through
 * ChatContext.
 */
import { useEffect, useState } from "react";
import { inBackground } from "@/core/debugLog";
import { useBackHandler, useBeforeRemove, useFocusEffect } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { ChatContext } from "../session/context";
import { createChatSession } from "../session/createSession";
import { bringToFront, releaseChat } from "../session/inFront";
import { followChat } from "../session/liveEvents";
import { sendWaitingCard } from "../session/sending";
import { ChatLayout } from "./ChatLayout";

/** A one-to-one chat, or the note to self. */
export function Chat({ params }: ScreenProps<"chat">) {
  // The initializer runs for the first render only, so later params make no new session.
  const [session] = useState(() => createChatSession(params));

  useEffect(() => {
    inBackground("Sending a shared card", sendWaitingCard(session));
    return followChat(session);
  }, [session]);
  useFocusEffect(() => bringToFront(session));
  useBeforeRemove(() => releaseChat(session));
  useBackHandler(() => {
    session.goBack();
    return true;
  });

  return (
    <ChatContext value={session}>
      <ChatLayout />
    </ChatContext>
  );
}
