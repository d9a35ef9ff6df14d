/*
 * A modal body that explains linking in four translated paragraphs and ends in one button. A press
 * runs the opener's callback first and openScanner second, so closing the modal stays with whoever
 * opened it, while the scanner's own checks still apply.
 */
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Engraving } from "@/ui/kit/marks/Engraving";
import styles from "./linking.module.css";
import { openScanner } from "./openScanner";

declare module "@/core/modals" {
  interface ModalProps {
    LinkDeviceLearnMoreModal: { callback(): void };
  }
}

const PARAGRAPHS = [
  "LINK_DEVICE_LEARN_MORE_DESC_01",
  "LINK_DEVICE_LEARN_MORE_DESC_02",
  "LINK_DEVICE_LEARN_MORE_DESC_03",
  "LINK_DEVICE_LEARN_MORE_DESC_04",
] as const;

export function LinkDeviceLearnMoreModal({ callback }: PropsOfModal<"LinkDeviceLearnMoreModal">) {
  return (
    <div className={styles.explainer}>
      <Engraving icon="LinkDevice" size={80} />
      <h2>{translateText("LINK_A_DEVICE_V2")}</h2>
      {PARAGRAPHS.map((key) => (
        <p key={key}>{translateText(key)}</p>
      ))}
      <AppButton
        onClick={() => {
          // ScanDevicesList passes a callback that emits this modal's name with false, so the
          // modal is told to go before a screen or an alert comes up.
          callback();
          openScanner();
        }}
      >
        {translateText("LINK_A_DEVICE")}
      </AppButton>
    </div>
  );
}
