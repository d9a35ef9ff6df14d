import { useEffect, useState } from "react";
import { currentUserNumber } from "@/core/account";
import { onChatChange } from "@/core/chatChanges";
import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import { checkIfFriends, createChatID, creator } from "@/messaging/friends/lookup";
import { type FriendProfile, friendFrom } from "@/wire/records/friend";

function knownAtOnce(userNumber: string): FriendProfile | undefined {
  if (!userNumber) return undefined;
  if (userNumber === currentUserNumber()) return friendFrom(creator());
  return dbService.getFriendInPreferences(userNumber) ?? undefined;
}

/**
 * Somebody whom a message names. Whoever the phone knows is there for the first drawing; a stranger
 * comes when the server has answered, or never. The empty number asks for nobody.
 */
export function usePerson(userNumber: string): FriendProfile | undefined {
  const [found, setFound] = useState<FriendProfile>();

  useEffect(() => {
    if (!userNumber) return;
    let isWanted = true;
    function lookUp(): void {
      const lookup = checkIfFriends(userNumber).then(({ user }) => {
        if (isWanted) setFound(user);
      });
      inBackground("Looking up a person", lookup);
    }
    lookUp();
    const unsubscribe = onChatChange(createChatID(userNumber), lookUp, { parts: ["partner"] });
    return () => {
      isWanted = false;
      unsubscribe();
    };
  }, [userNumber]);

  return knownAtOnce(userNumber) ?? (found?.userNumber === userNumber ? found : undefined);
}
