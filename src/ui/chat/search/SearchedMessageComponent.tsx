import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { useChat, useChatSession } from "../session/context";
import { showNewerMatch, showOlderMatch } from "./search";
import styles from "./search.module.css";

/** Steps through the matches of a search, whether it was made here or on the chat list. */
export function SearchedMessageComponent() {
  const session = useChatSession();
  const search = useChat((state) => state.search);
  const isCovered = useChat(({ covers }) => covers > 0);
  const count = search.hits.length;
  const position = Math.max(0, search.position);
  const isShown = !isCovered && count > 0;

  // Not `disabled`: an arrow that reaches its end would drop the keyboard's focus.
  return (
    <div
      className={isShown ? styles.navigator : "unseen"}
      data-alone={(isShown && search.isOpen) || undefined}
    >
      {isShown && (
        <>
          <IconButton
            name="caret-up"
            variant="accent"
            label={translateText("OLDER_MATCH")}
            aria-disabled={position > 0 && position === count - 1}
            onClick={() => void showOlderMatch(session)}
          />
          <IconButton
            name="caret-down"
            variant="accent"
            label={translateText("NEWER_MATCH")}
            aria-disabled={position === 0}
            onClick={() => void showNewerMatch(session)}
          />
        </>
      )}
      {/* Always there: screen readers only announce changes to a region that they know already. */}
      <p role="status" className={styles.count}>
        {isShown && translateText("MATCHES", position + 1, count)}
        {!isCovered && count === 0 && search.isInVain && translateText("NOTHING_FOUND")}
      </p>
      {/* The header's search has a way out of its own. */}
      {isShown && !search.isOpen && (
        <IconButton name="Cross-01" label={translateText("CLOSE")} onClick={session.closeSearch} />
      )}
    </div>
  );
}
