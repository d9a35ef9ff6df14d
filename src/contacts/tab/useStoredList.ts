import { useEffect, useEffectEvent, useState } from "react";
import { useIsConcealing } from "@/core/appLock";
import { onAnyChatChange } from "@/core/chats/chatChanges";
import { inBackground } from "@/core/debugLog";
import { allOf } from "@/core/events";
import { appStore } from "@/core/store";
import { useIsFocused } from "@/ui/shell/navigation/place";

/** Chats announce their changes themselves; contacts and requests change the store. */
function subscribeToChanges(onChange: () => void): () => void {
  let seen = appStore.getState();
  return allOf(
    onAnyChatChange(onChange, { parts: ["details", "partner"], pauseMs: 400 }),
    appStore.subscribe(() => {
      const before = seen;
      seen = appStore.getState();
      if (seen.contactsList !== before.contactsList || seen.spamCount !== before.spamCount)
        onChange();
    }),
  );
}

/**
 * A list from the database, followed while its screen is in front: undefined until it has been read,
 * and empty while concealing. A read that fails leaves it as it was.
 */
export function useStoredList<Entry>(read: () => Promise<Entry[]>): Entry[] | undefined {
  const [entries, setEntries] = useState<Entry[]>();
  const isConcealing = useIsConcealing();
  const isFollowed = useIsFocused() && !isConcealing;
  const readNow = useEffectEvent(read);

  useEffect(() => {
    if (!isFollowed) return;
    const reload = () => inBackground("Reading a list of contacts", readNow().then(setEntries));
    reload();
    return subscribeToChanges(reload);
  }, [isFollowed]);

  return isConcealing ? [] : entries;
}
