/*
 * Shows the page that lists how long each kind of message waits for delivery. Each row takes its
 * limit from globalState, has timeLimitText put it into words, and sets these into a translated
 * sentence.
 */
import { globalState } from "@/core/globalState";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import styles from "./FileExpireModal.module.css";
import { timeLimitText } from "./timeLimits";

declare module "@/core/modals" {
  interface ModalProps {
    /**
     * The header's back button passes "back".
     */
    fileExpireModal: { callBack(reason?: "back"): void };
  }
}

/**
 * Pairs the key of a sentence with the globalState field that holds its limit, in the order of the
 * rows. The sentence key is also the key of the row in the list, so it may occur only once.
 */
const LIMITS = [
  ["FILE_EXPIRE_MODAL_TWO", "imageExpiryTime"],
  ["FILE_EXPIRE_MODAL_THREE", "videoExpiryTime"],
  ["FILE_EXPIRE_MODAL_FOUR", "DocumentsExpiryTime"],
  ["FILE_EXPIRE_MODAL_FIVE", "TextsExpiryTime"],
  ["FILE_EXPIRE_MODAL_FIVE_POINT_TWO", "VoiceExpiryTime"],
] as const;

/** How long each kind of message waits for somebody who is away. */
export function FileExpireModal({ callBack }: PropsOfModal<"fileExpireModal">) {
  return (
    <Screen>
      <SettingHeaderComponent
        title={translateText("FILE_DELIVERY_TIME_LIMITS")}
        onBack={() => callBack("back")}
      />
      <ScrollArea className={styles.page}>
        <h2>{translateText("FILE_EXPIRE_MODAL_ONE")}</h2>
        <ul>
          {LIMITS.map(([text, limit]) => (
            <li key={text}>{translateText(text, timeLimitText(globalState[limit]))}</li>
          ))}
        </ul>
        <b>{translateText("FILE_EXPIRE_MODAL_SIX")}</b>
        <p className="secondary">{translateText("FILE_EXPIRE_MODAL_SERVER")}</p>
      </ScrollArea>
    </Screen>
  );
}
