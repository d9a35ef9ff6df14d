import { dbService } from "@/db";
import type { FriendRecord } from "@/wire/records/friend";
import type { WireMessage } from "@/wire/socket/chatConfig";
import type { Decrypted } from "../../arrivals/incoming";
import { getChangedFriend } from "../../friends/lookup";
import { otherOwnSecrets } from "../../keys/keyPairs";
import { decryptWithRefetch } from "./decrypt";

/** A friend as he is known, and the keys that open what he writes. Reading his messages may tell more of both. */
export function createFriendKeys(partner: FriendRecord, account: string) {
  const { userNumber } = partner;
  let friend = partner;
  /** The keys to try, the likeliest first. */
  let keys = [partner.secretKey];
  let formerSecrets: Promise<string[]> | undefined;
  let refetching: Promise<FriendRecord> | undefined;

  const prefer = (key: string) => {
    keys = [...new Set([key, ...keys])];
  };

  /**
   * A message from before a change of keys may come after the notice of that change, or when the phone has asked for
   * the new one by itself. After weeks without a line, that may be many pages and a restart later.
   */
  async function findOthers(): Promise<string[]> {
    formerSecrets ??= dbService.getFormerSecrets(userNumber, account);
    return [...(await formerSecrets), ...(await otherOwnSecrets(friend, account))];
  }

  function learn(changed: FriendRecord): FriendRecord {
    friend = changed;
    prefer(changed.secretKey);
    return changed;
  }

  function refetch(): Promise<FriendRecord> {
    refetching ??= getChangedFriend(userNumber, account).then(learn, (error: unknown) => {
      refetching = undefined;
      throw error;
    });
    return refetching;
  }

  return {
    friend: () => friend,
    learn,
    refetch,
    async tryKey(key: string): Promise<void> {
      if (keys.includes(key)) return;
      prefer(key);
      await dbService.addFormerSecret(userNumber, key, account);
    },
    async decrypt({ id, content: payload }: WireMessage): Promise<Decrypted | null> {
      const sealed = { id, payload, userNumber };
      const decrypted = await decryptWithRefetch(sealed, { known: keys, findOthers }, refetch);
      // The next one is probably from the same time.
      if (decrypted) prefer(decrypted.key);
      return decrypted;
    },
  };
}
