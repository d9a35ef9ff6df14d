import { useEffect, useState } from "react";
import { createKeyedQueue } from "@/core/async/serial";
import { useStore } from "@/core/createStore";
import { chatsHeard } from "@/core/state/socket";
import { homeDeeds } from "../homeDeeds";
import { NO_HITS } from "./entries";

const TYPING_PAUSE_MS = 300;

/** One object, so that a list without a search isn't drawn twice. */
const NO_SEARCH = { ...NO_HITS, text: "" };

/** A person who types on would otherwise have each of his texts searched for, one after the other. */
const inTurn = createKeyedQueue();

/**
 * The contacts and messages that hold `text`. Earlier hits stay until the new ones are there, and
 * a new `list` searches again, so that no hit outlives its message.
 */
export function useSearchHits(text: string, list: unknown) {
  const [found, setFound] = useState(NO_SEARCH);
  // An offline lock closes its chat with the connection.
  const isHeard = useStore(chatsHeard);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the list stands for the messages, the server’s word for those that may be read
  useEffect(() => {
    if (!text) return setFound(NO_SEARCH);
    let isWanted = true;
    const timer = setTimeout(async () => {
      const find = () => (isWanted ? homeDeeds.ask((deeds) => deeds.findHits(text)) : undefined);
      const hits = await inTurn("search", async () => find());
      if (isWanted) setFound({ ...NO_HITS, ...hits, text });
    }, TYPING_PAUSE_MS);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [text, list, isHeard]);

  return found;
}
