/** Follows the permissions, the profile and the public key of a friend. */

import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { recordFrom, unwrapJson } from "@/wire/json";
import type { FromFriend, PairHandler } from "../../arrivals/fromFriend";
import { followFriend } from "../../friends/news";
import { generateKey } from "../../friends/store";

async function follow({ message, friend, account, source }: FromFriend): Promise<void> {
  await followFriend(friend.userNumber, account);
  if (account === currentUserNumber()) source.acknowledge(message);
}

/** The look-up isn't waited for: on a line that has just died, everything that the next one brings would wait too. */
export const processUserPrivacyMessage: PairHandler = async (incoming) => {
  const { publicKey } = recordFrom(unwrapJson(incoming.message.content));
  const { secretKey } = await generateKey({ publicKey });
  if (secretKey) incoming.tryKey(secretKey);
  inBackground("Fetching a friend", follow(incoming));
  return "keep";
};
