import { ProgressBar } from "@/ui/kit/marks/Progress";
import styles from "./progress.module.css";

interface BackupProgressProps {
  label: string;
  /** Null while nobody can tell. */
  percent: number | null;
}

/** How far a backup or a restore is. */
export function BackupProgress({ label, percent }: BackupProgressProps) {
  return (
    <div className={styles.progress}>
      {/* Not around the percentage, or each step would be read out. */}
      <span role="status">{label}</span>
      <ProgressBar
        variant="track"
        label={label}
        total={100}
        completed={percent ?? 0}
        indeterminate={percent === null}
      />
      {percent !== null && <span className="quon secondary">{percent} %</span>}
    </div>
  );
}
