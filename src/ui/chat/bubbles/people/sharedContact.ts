import { isSpecialNumber } from "@/core/helpers/people";
import { textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { isBorrowedName } from "@/wire/names";
import { isUserNumber } from "@/wire/numbers";
import { nameOnCard } from "@/wire/records/cards";
import type { Named } from "./names";

/** What a card says of its contact. The sender wrote it: a number that is none comes back empty. */
export function sharedContactOf(content: string): Named {
  const card = recordFrom(content);
  const userNumber = textFrom(card.userNumber);
  const name = nameOnCard(card.userAlias);
  const userAlias = isBorrowedName(name) && !isSpecialNumber(userNumber, true) ? "" : name;
  return {
    userNumber: isUserNumber(userNumber) ? userNumber : "",
    userName: userAlias,
    userAlias,
    isInMyContacts: false,
  };
}
