import type { CSSProperties, ReactNode } from "react";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import styles from "./InfoPage.module.css";

interface InfoPageProps {
  header?: ReactNode;
  foot?: ReactNode;
  style?: CSSProperties;
  /** A picture, an `h1`, paragraphs and at most one button. */
  children: ReactNode;
}

/** A page that says one thing, in the middle of the window. */
export function InfoPage({ header, foot, style, children }: InfoPageProps) {
  return (
    <Screen style={style}>
      {header}
      <ScrollArea className={styles.middle}>{children}</ScrollArea>
      {foot && <div className={styles.foot}>{foot}</div>}
    </Screen>
  );
}
