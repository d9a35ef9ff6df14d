/*
 * Opens chats in tests without a screen, by listening for the request to show a chat and building
 * the session from its parameters. openChatPhone hands loadChats to openMessenger, which makes
 * openSession a method of the phone; openChatWith works out the chat id and calls it. A session
 * starts in front, can be blurred and focused, and is closed when the test ends.
 */
import { onTestFinished } from "vitest";
import type { TestServer } from "../network/server";
import type { Account } from "./accounts";
import { chatOf } from "./chatting";
import { type Messenger, openMessenger } from "./messenger";

/** Stands in for the navigator: a chat that is pushed gets its session, as on its screen. */
export async function loadChats() {
  // These imports stay inside the function because each phone loads its own copies of the modules.
  const { EListners } = await import("@/core/channels");
  const { subscribeTo } = await import("@/core/events");
  const { openChat } = await import("@/services/chat/opening");
  const { createPairSession } = await import("@/ui/chat/pair/kind");
  const { attend, bringToFront, releaseChat } = await import("@/ui/chat/session/inFront");
  const { followChat } = await import("@/ui/chat/session/liveEvents");
  const { sendPreviewedPhotos } = await import("@/ui/chat/preview/sendToChat");
  const { alertRequests } = await import("@/core/alerts");
  const { setPinLockShown } = await import("@/core/appLock");
  const { activeResendMessages } = await import("@/ui/chat/session/activeResends");
  const { loadWith } = await import("@/ui/chat/session/bubbleLoaders");

  async function openSession(chatId: string, partner: Account) {
    const sessions: ReturnType<typeof createPairSession>[] = [];
    // Has to be subscribed before openChat runs, since only pushes sent until that call resolves
    // are collected. The first of them becomes the session.
    const stop = subscribeTo(EListners.navigationListner, (request) => {
      if (request.type === "push" && request.routeName === "chat" && request.params) {
        sessions.push(createPairSession(request.params));
      }
    });
    await openChat(chatId, { userNumber: partner.userNumber });
    stop();
    const [session] = sessions;
    if (!session) throw new Error("The chat didn't open");

    const unfollow = followChat(session);
    const comeToFront = () => {
      const stops = [bringToFront(session), attend(session)];
      return () => stops.forEach((stop) => void stop());
    };
    let blur = comeToFront();
    const close = () => {
      blur();
      releaseChat(session);
      unfollow();
    };
    onTestFinished(close);
    return {
      ...session,
      close,
      // Reads the variable at call time, so that after a focus it runs the newest stops and not
      // the first ones.
      blur: () => blur(),
      focus() {
        // Blur before focusing again: this replaces the earlier stops without running them.
        blur = comeToFront();
      },
      /** The texts on screen, oldest first. */
      texts: () =>
        session
          .get()
          .messages.map(({ content }) => content)
          .toReversed(),
    };
  }
  return {
    ...{ openSession, sendPreviewedPhotos, alertRequests, activeResendMessages, loadWith },
    setPinLockShown,
  };
}

export type ChatPhone = Messenger<Awaited<ReturnType<typeof loadChats>>>;

export const openChatPhone = (server: TestServer, name: string): Promise<ChatPhone> =>
  openMessenger(server, name, { load: loadChats });

export const openChatWith = (phone: ChatPhone, partner: Account) =>
  phone.openSession(chatOf(phone, partner), partner);
