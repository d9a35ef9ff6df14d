/** What the viewer shows in place of a file: that it loads, or what kind it is. */
import type { ReactNode } from "react";
import { type TextKey, translateText } from "@/core/texts";
import { Icon } from "@/ui/kit/icons/Icon";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import type { FileKind } from "./kinds";
import styles from "./viewer.module.css";

export function Loading() {
  return (
    <div className={styles.card}>
      <ActivityIndicator />
      <p>{translateText("LOADING_DOCUMENT")}</p>
    </div>
  );
}

interface CardProps {
  kind: FileKind;
  title: TextKey;
  children: ReactNode;
}

/** Stands for a file that isn't drawn. */
export function KindCard({ kind, title, children }: CardProps) {
  return (
    <div className={styles.card}>
      <span className={styles.sign} style={{ color: kind.color }}>
        <Icon name={kind.icon} size={80} />
      </span>
      <h2>{translateText(title)}</h2>
      {children}
    </div>
  );
}
