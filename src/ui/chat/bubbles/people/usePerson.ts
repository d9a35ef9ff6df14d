import { useEffect, useState } from "react";
import { currentUserNumber } from "@/core/account";
import { onChatChange } from "@/core/chats/chatChanges";
import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import { checkIfFriends, createChatID, creator } from "@/messaging/friends/lookup";
import { refreshStranger } from "@/messaging/friends/strangers";
import { type FriendProfile, friendFrom } from "@/wire/records/friend";

function knownAtOnce(userNumber: string): FriendProfile | undefined {
  if (!userNumber) return undefined;
  if (userNumber === currentUserNumber()) return friendFrom(creator());
  return dbService.getFriendInPreferences(userNumber) ?? undefined;
}

type Finder = (userNumber: string) => Promise<FriendProfile | null>;

function useFound(userNumber: string, find: Finder): FriendProfile | undefined {
  const [found, setFound] = useState<FriendProfile | null>(null);

  useEffect(() => {
    if (!userNumber) return;
    let isWanted = true;
    function lookUp(): void {
      const lookup = find(userNumber).then((person) => {
        // A contact's record changes in place, and the same one again would draw nothing.
        if (isWanted) setFound(person && { ...person });
      });
      inBackground("Looking up a person", lookup);
    }
    // A lookup draws again, and in a large group's chat each message has its author.
    if (!knownAtOnce(userNumber)) lookUp();
    const unsubscribe = onChatChange(createChatID(userNumber), lookUp, { parts: ["partner"] });
    return () => {
      isWanted = false;
      unsubscribe();
    };
  }, [userNumber, find]);

  return knownAtOnce(userNumber) ?? (found?.userNumber === userNumber ? found : undefined);
}

const findAnywhere: Finder = async (userNumber) => (await checkIfFriends(userNumber)).user;
const findHere: Finder = (userNumber) => dbService.getFriendByNumber(userNumber);

/**
 * Somebody whom the server has named, such as a message's author. A person whom the phone knows is
 * there for the first drawing; a stranger comes when the server has answered, or never. The empty
 * number asks for nobody.
 */
export function usePerson(userNumber: string): FriendProfile | undefined {
  useEffect(() => refreshStranger(userNumber), [userNumber]);
  return useFound(userNumber, findAnywhere);
}

/**
 * Somebody whom another person has named, if the phone knows them. The server isn't asked: it locks
 * out an account that looks for many numbers that nobody has, and anybody may write those.
 */
export const useKnownPerson = (userNumber: string) => useFound(userNumber, findHere);
