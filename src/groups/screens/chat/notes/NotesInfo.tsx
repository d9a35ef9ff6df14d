/*
 * Shows a still picture, a heading and a paragraph; the heading is the text that labels the info
 * button of the notes dialog.
 */
import { translateText } from "@/core/texts";
import { Engraving } from "@/ui/kit/marks/Engraving";
import styles from "./notes.module.css";

export function NotesInfo() {
  return (
    <div className={styles.info}>
      <Engraving icon="Notes" size={96} />
      <h1>{translateText("LIMIT_MODAL_TEN")}</h1>
      <p>{translateText("LIMIT_MODAL_ELEVEN")}</p>
    </div>
  );
}
