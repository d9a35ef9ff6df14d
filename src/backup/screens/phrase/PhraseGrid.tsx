/*
 * Lists the phrase's words, numbered from 1 for the reader and from 0 in the test ids.
 */
import styles from "./phrase.module.css";

export function PhraseGrid({ phrase }: { phrase: readonly string[] }) {
  return (
    <ol className={styles.grid} data-testid="phraseGrid_View_1">
      {phrase.map((word, place) => (
        <li key={word} data-testid={`phraseGrid_View_word_${place}`}>
          <b>{place + 1}</b>
          <span className="selectable">{word}</span>
        </li>
      ))}
    </ol>
  );
}
