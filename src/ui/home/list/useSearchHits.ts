import { useEffect, useState } from "react";
import { isConcealing } from "@/core/appLock";
import { createKeyedQueue } from "@/core/async/serial";
import { logFailure } from "@/core/debugLog";
import { dbService } from "@/db";
import { mentionNames } from "@/services/texts/mentions";
import { NO_HITS, personMatches, type SearchHits } from "./entries";

const TYPING_PAUSE_MS = 300;

async function search(text: string): Promise<SearchHits> {
  if (isConcealing()) return NO_HITS;
  try {
    const [contacts, messages] = await Promise.all([
      dbService.getMyFriends(),
      mentionNames().then((names) => dbService.countTextMatches(text, names)),
    ]);
    return { contacts: contacts.filter((contact) => personMatches(contact, text)), messages };
  } catch (error) {
    logFailure("Searching the chats", error);
    return NO_HITS;
  }
}

/** Whoever types on would else have each of his texts searched for, one after the other. */
const inTurn = createKeyedQueue();

/**
 * The contacts and messages that hold `text`. Earlier hits stay until the new ones are there, and
 * a new `list` searches again, so that no hit outlives its message.
 */
export function useSearchHits(text: string, list: unknown) {
  const [found, setFound] = useState({ ...NO_HITS, text: "" });

  // biome-ignore lint/correctness/useExhaustiveDependencies: the list stands for the messages
  useEffect(() => {
    if (!text) return setFound({ ...NO_HITS, text });
    let isWanted = true;
    const timer = setTimeout(async () => {
      const hits = await inTurn("search", async () => (isWanted ? search(text) : NO_HITS));
      if (isWanted) setFound({ ...hits, text });
    }, TYPING_PAUSE_MS);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [text, list]);

  return found;
}
