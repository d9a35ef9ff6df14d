/*
 * Draws a centred warning with an icon, a heading and a paragraph for each line, from text keys
 * that the caller gives.
 */
import { type TextKey, translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import { Engraving } from "@/ui/kit/marks/Engraving";
import styles from "./info.module.css";

/**
 * The text keys double as React keys, so `lines` mustn't hold the same one twice.
 */
export function WarningNotice({ title, lines }: { title: TextKey; lines: readonly TextKey[] }) {
  return (
    <div className={classNames(styles.notice, styles.centred)}>
      <Engraving icon="warning" size={96} />
      <h2>{translateText(title)}</h2>
      {lines.map((line) => (
        <p key={line}>{translateText(line)}</p>
      ))}
    </div>
  );
}
