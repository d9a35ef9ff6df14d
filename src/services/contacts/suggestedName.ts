import { appStore } from "@/core/store";
import { nameInList } from "@/wire/names";
import type { FriendProfile } from "@/wire/records/friend";

/** The name that somebody has given himself, or a card has given him, as he may enter the contacts. */
export const suggestedName = ({
  userNumber,
  userAlias,
}: Pick<FriendProfile, "userNumber" | "userAlias">): string =>
  nameInList(
    userAlias,
    userNumber,
    appStore
      .getState()
      .contactsList.filter((contact) => contact.userNumber !== userNumber)
      .map(({ userName }) => userName),
  );
