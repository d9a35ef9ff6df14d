import { keepNumbers } from "@/core/helpers/text";
import { Words } from "@/ui/kit/Words";
import { searchSpans } from "./spans";
import styles from "./text.module.css";

/** A text with what a search has found in it marked. */
export function Highlights({ text, searchText }: { text: string; searchText: string }) {
  return searchSpans(keepNumbers(text), searchText).map(({ text, at, isMatch }) =>
    isMatch ? (
      <mark key={at} className={styles.match}>
        {text}
      </mark>
    ) : (
      <Words key={at} text={text} />
    ),
  );
}
