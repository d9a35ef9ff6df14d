import { YarvoNumberFormator } from "@/ui/kit/marks/YarvoNumberFormator";
import styles from "./dialogs.module.css";

/** A Quon shown large, to be written down or copied. */
export function QuonPlate({ label, quon }: { label: string; quon: string }) {
  return (
    <div className={styles.plate}>
      <h2 className={styles.note}>{label}</h2>
      <YarvoNumberFormator number={quon} className={styles.quon} />
    </div>
  );
}
