import type { ReactNode, Ref } from "react";
import { Screen } from "@/ui/kit/frame/Screen";
import styles from "./PinPanel.module.css";

interface PinScreenProps {
  ref?: Ref<HTMLDivElement>;
  "data-testid"?: string;
  children: ReactNode;
}

/** The ground of a `PinPanel` that shows the seal. */
export function PinScreen(props: PinScreenProps) {
  return <Screen {...props} background="lock" className={styles.sealedScreen} />;
}
