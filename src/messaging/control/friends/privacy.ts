/** Follows the permissions, the profile and the public key of a friend. */

import { recordFrom, unwrapJson } from "@/wire/json";
import { finishLater } from "../../arrivals/finishing";
import type { PairHandler } from "../../arrivals/fromFriend";
import { followFriend } from "../../friends/news";
import { generateKey } from "../../friends/store";

/**
 * A message that yields no secret key still has the friend followed; only the trial of the key is
 * skipped.
 */
export const processUserPrivacyMessage: PairHandler = async (incoming) => {
  const { publicKey } = recordFrom(unwrapJson(incoming.message.content));
  const { secretKey } = await generateKey({ publicKey });
  if (secretKey) await incoming.tryKey(secretKey);
  const { friend, account } = incoming;
  // `account` is the one that the message came for, so this late step doesn't ask who is signed
  // in.
  return finishLater("Fetching a friend", incoming, () => followFriend(friend.userNumber, account));
};
