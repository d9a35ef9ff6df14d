import { Engraving, type Illustration } from "@/ui/kit/marks/Engraving";
import styles from "./widgets.module.css";

/** Over a question that is answered in a field. */
export function QuestionPicture(illustration: Illustration) {
  return <Engraving {...illustration} className={styles.questionPicture} />;
}
