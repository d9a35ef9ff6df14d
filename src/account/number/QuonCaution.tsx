/*
 * Shows a warning in the dark theme, with points to heed and the official numbers, before the
 * person goes on. The page draws no back button of its own; its one button closes it and then lets
 * the opener continue through `callback`.
 */
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { Icon } from "@/ui/kit/icons/Icon";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { OfficialNumbers } from "./OfficialNumbers";
import styles from "./QuonCaution.module.css";

/**
 * These serve as text keys and as React keys, so each may appear just once.
 */
const POINTS = ["BE_CAREFUL_POINT_1", "BE_CAREFUL_POINT_2", "BE_CAREFUL_POINT_3"] as const;

/** Comes once, before a new account's first chat, which waits for `callback`. */
export function QuonCaution({ params }: ScreenProps<"QuonCaution">) {
  function confirm(): void {
    // Going back comes first. Emitted after the callback, it would be aimed at whatever screen
    // that had opened.
    navigationEmit({ type: "goback" });
    params.callback();
  }

  return (
    <Screen data-theme="dark" data-testid="messages_View_1">
      <ScrollArea className={styles.page}>
        <div className={styles.card}>
          <h1>
            <Icon name="warning" size={28} />
            {translateText("IMPORTANT")}
          </h1>
          <p>{translateText("QUON_CAUTION_1")}</p>
          <div className={styles.box}>
            <p>{translateText("BE_CAREFUL_TEXT_1")}</p>
            <ul>
              {POINTS.map((point) => (
                <li key={point}>
                  <Icon name="Block-01" size={20} />
                  {translateText(point)}
                </li>
              ))}
            </ul>
            <p className="secondary">{translateText("BE_CAREFUL_TEXT_2")}</p>
          </div>
          <OfficialNumbers />
          <p className="secondary">{translateText("QUON_CAUTION_6")}</p>
          <AppButton onClick={confirm}>{translateText("CONFIRM")}</AppButton>
        </div>
      </ScrollArea>
    </Screen>
  );
}
