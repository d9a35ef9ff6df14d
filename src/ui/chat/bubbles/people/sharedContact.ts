import { textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { isUserNumber } from "@/wire/numbers";
import { nameOnCard } from "@/wire/records/cards";
import type { Named } from "./names";

/** What a card says of its contact. The sender wrote it: a number that is none comes back empty. */
export function sharedContactOf(content: string): Named {
  const card = recordFrom(content);
  const userNumber = textFrom(card.userNumber);
  const userAlias = nameOnCard(card.userAlias);
  return {
    userNumber: isUserNumber(userNumber) ? userNumber : "",
    userName: userAlias,
    userAlias,
    isInMyContacts: false,
  };
}
