import styles from "./options.module.css";

export interface Notice {
  message: string;
  /** Milliseconds of full visibility. */
  duration: number;
  /** Rises with every showing. */
  trigger: number;
}

/** Fades in and out by itself. Give it the trigger as its key. */
export function CenterToast({ message, duration }: Notice) {
  return (
    <p role="status" className={styles.toast} style={{ "--stay": `${duration}ms` }}>
      {message}
    </p>
  );
}
