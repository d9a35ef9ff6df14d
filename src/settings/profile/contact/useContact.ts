/*
 * Supplies the profile page with the person, the chat and whether the last read failed. The first
 * render uses the passed user or what is stored locally; a read then refreshes both, and runs
 * again when the chat id or the contacts change or a change of the chat is reported.
 */
import { useEffect, useState } from "react";
import { RefusalError, refusalCode } from "@/api/errors";
import { logFailure } from "@/core/debugLog";
import { useAppSelector } from "@/core/store";
import { dbService } from "@/db";
import { checkIfFriends, createChatID } from "@/messaging/friends/lookup";
import type { ProfileParams } from "@/services/contacts/showProfile";
import { useChatChange } from "@/ui/kit/useChatChange";
import type { ChatDetails } from "@/wire/records/conversation";
import { type FriendProfile, friendProfileFrom } from "@/wire/records/friend";

/** What every part of the page is given. */
export interface ProfileProps {
  person: FriendProfile;
  chatId: string;
  chat: ChatDetails | null;
  params: ProfileParams;
}

/** The person and the chat with them, kept up to date. A stranger is asked of the server. */
export function useContact({ otherUser, otherUserNumber }: ProfileParams) {
  const chatId = createChatID(otherUserNumber);
  // The initial functions run for the first render only, so the local stores aren't asked again on
  // each later one.
  const [person, setPerson] = useState<FriendProfile | null>(
    () => otherUser ?? dbService.getFriendInPreferences(otherUserNumber),
  );
  const [chat, setChat] = useState<ChatDetails | null>(() =>
    dbService.getCachedConversationById(chatId),
  );
  const [isMissing, setMissing] = useState(false);
  const contacts = useAppSelector((state) => state.contactsList);

  async function read(): Promise<void> {
    setMissing(false);
    try {
      // The chat is set before the person is looked up, so it stays fresh even if the lookup
      // fails.
      setChat(await dbService.getConversationsbyId(chatId));
      setPerson(friendProfileFrom((await checkIfFriends(otherUserNumber)).user));
    } catch (error) {
      logFailure("Reading a profile", error);
      setMissing(true);
      // Just this refusal clears the person. After other failures the last known one stays, with
      // `isMissing` true beside it.
      const isGone = error instanceof RefusalError && refusalCode(error.data) === "friend_deleted";
      if (isGone) setPerson(null);
    }
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever closes the account leaves the contacts
  useEffect(() => void read(), [chatId, contacts]);
  useChatChange(chatId, read);

  return { chatId, person, chat, isMissing, read };
}
