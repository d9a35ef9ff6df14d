/*
 * Shows a scrolling list of new features and hands the person's choice back to whoever opened it.
 * The cross and the skip button both answer "close", the button at the bottom answers "explore".
 * Nothing here closes the modal itself, so the owner of `callBack` has to act on either answer.
 */
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { Icon } from "@/ui/kit/icons/Icon";
import { Logo } from "@/ui/kit/marks/Brand";
import styles from "./tours.module.css";

declare module "@/core/modals" {
  interface ModalProps {
    /**
     * Required, unlike the callback of the picture tour, because this component has no other way
     * to report that the person is done. `PropsOfModal` finds the type under this name.
     */
    WhatsNewModal: { callBack(answer: "close" | "explore"): void };
  }
}

/**
 * Each title is also the React key of its row, so no two may be equal. `as const` keeps the icon
 * and text names as literal types instead of plain strings.
 */
const FEATURES = [
  { icon: "ChangeTheme", title: "NEW_THEME", text: "YARVO_APP_VIBRANT_THEME" },
  { icon: "Message", title: "MESSAGE_STATUS", text: "SENDING_SENT_DELIVERED" },
  { icon: "Call", title: "CALLING_INTERFACE", text: "ENHANCED_CALLING_EXPERIENCE" },
  { icon: "ChatPrivacy", title: "CHAT_PRIVACY", text: "ENHANCED_CHAT_PRIVACY" },
] as const;

export function WhatsNewModal({ callBack }: PropsOfModal<"WhatsNewModal">) {
  const close = () => callBack("close");
  return (
    <Screen>
      <div className={styles.top}>
        <IconButton name="Cross-01" label={translateText("CLOSE")} onClick={close} />
        <TextButton className={styles.skip} onClick={close}>
          {translateText("SKIP")}
        </TextButton>
      </div>
      <ScrollArea tabIndex={0} className={styles.features}>
        <header className={styles.caption}>
          <Logo size={55} />
          <h1>{translateText("WHATS_NEW_YARVO")}</h1>
          <p>{translateText("DISCOVER_NEW_FEATURES")}</p>
        </header>
        <ul>
          {FEATURES.map(({ icon, title, text }) => (
            <li key={title}>
              <span className={styles.plate}>
                <Icon name={icon} size={30} duotone />
              </span>
              <div>
                <h2>{translateText(title)}</h2>
                <p>{translateText(text)}</p>
              </div>
            </li>
          ))}
        </ul>
      </ScrollArea>
      <div className={styles.bottom}>
        <AppButton iconName="arrow-forward" isIconRight onClick={() => callBack("explore")}>
          {translateText("EXPLORE")}
        </AppButton>
      </div>
    </Screen>
  );
}
