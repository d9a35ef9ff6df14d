/*
 * Explains view once on a single page, whose button calls the callback without a result.
 */
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Engraving } from "@/ui/kit/marks/Engraving";
import styles from "./viewOnce.module.css";

/**
 * Each key stands for two texts: "VIEW_ONCE_POINT_1" is the paragraph and
 * "VIEW_ONCE_POINT_1_TITLE" its heading. A new point needs both.
 */
const POINTS = ["VIEW_ONCE_POINT_1", "VIEW_ONCE_POINT_2"] as const;

export function ViewOnceInfoModal({ callback }: PropsOfModal<"ViewOnceInfoModal">) {
  return (
    <div className={styles.info}>
      <Engraving icon="ViewOnceDisabled" size={96} />
      <h1>{translateText("VIEW_ONCE")}</h1>
      <p>{translateText("VIEW_ONCE_INFO_DESCRIPTION")}</p>
      <h2>{translateText("VIEW_ONCE_HOW_IT_WORKS")}</h2>
      {POINTS.map((point) => (
        <section key={point}>
          <h3>{translateText(`${point}_TITLE`)}</h3>
          <p>{translateText(point)}</p>
        </section>
      ))}
      <AppButton onClick={() => callback()}>{translateText("DONE")}</AppButton>
    </div>
  );
}
