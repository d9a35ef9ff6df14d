/*
 * Draws the brand's marks as styled spans, and sets the trade mark into a running text.
 */
import { classNames, px } from "../classNames";
import styles from "./Brand.module.css";

export function Logo({ size, className }: { size?: number; className?: string }) {
  return <span className={classNames(styles.logo, className)} style={{ "--logo": px(size) }} />;
}

export function Wordmark({ className }: { className?: string }) {
  return <span role="img" aria-label="Yarvo" className={classNames(styles.wordmark, className)} />;
}

export function TradeMarkComponent() {
  return (
    <span aria-hidden className={styles.tradeMark}>
      ᵀᴹ
    </span>
  );
}

/** The mark follows the word itself, which some languages put in the middle. */
export function TradeMarkedQuon({ text }: { text: string }) {
  // Greedy, so the last "Quon" of a line counts, with the Latin letters joined to it: "Trimite
  // Quonul tău" splits after "Quonul". Without the word, the mark ends the text.
  const [upToWord = text] = /.*Quon\p{Script=Latin}*/u.exec(text) ?? [];
  return (
    <>
      {upToWord}
      <TradeMarkComponent />
      {text.slice(upToWord.length)}
    </>
  );
}
