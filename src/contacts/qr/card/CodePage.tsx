import type { ReactNode } from "react";
import { ScrollArea } from "@/ui/kit/frame/Screen";
import styles from "./card.module.css";

/** A code in the middle of the page, and under it what can be done with it. */
export function CodePage({ children }: { children: ReactNode }) {
  return <ScrollArea className={styles.page}>{children}</ScrollArea>;
}
