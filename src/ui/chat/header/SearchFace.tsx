/*
 * Stands in the header while a chat is searched. Typing searches after a pause, submitting moves
 * on to an older match, and cancelling closes the search through the session.
 */
import { useEffect, useState } from "react";
import { inBackground } from "@/core/debugLog";
import { SearchBarComponent } from "@/ui/kit/fields/SearchBarComponent";
import { searchChat, showOlderMatch } from "../search/search";
import { useChatSession } from "../session/context";
import styles from "./header.module.css";

/** Every search moves the list, so it waits for a pause in the typing. */
const TYPING_PAUSE_MS = 200;

export function SearchFace() {
  const session = useChatSession();
  const [typed, setTyped] = useState("");

  // Each change clears the timer before it: letters at 0, 100 and 150 ms lead to one search, at
  // 350 ms. Closing within the pause drops it.
  useEffect(() => {
    const search = () => inBackground("Searching a chat", searchChat(session, typed));
    const timer = setTimeout(search, TYPING_PAUSE_MS);
    return () => clearTimeout(timer);
  }, [typed, session]);

  return (
    <SearchBarComponent
      autoFocus
      className={styles.search}
      onChangeText={setTyped}
      onSubmitEditing={() => void showOlderMatch(session)}
      handleCancelPress={session.closeSearch}
    />
  );
}
