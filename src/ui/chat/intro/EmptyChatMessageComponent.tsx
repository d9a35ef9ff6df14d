/*
 * Follows the keyboard: while it is open nothing is drawn, and an effect notes for this account
 * that the guide has been seen. Once it closes, the card returns, but the pointer to the stickers
 * does not, since the flag is read anew in that render.
 */
import { useEffect } from "react";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { Icon } from "@/ui/kit/icons/Icon";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { useKeyboardOpen } from "@/ui/shell/keyboard";
import { useChat } from "../session/context";
import styles from "./EmptyChatMessageComponent.module.css";

/** Fills a chat without messages. Until the user has once typed, it points to the stickers. */
export function EmptyChatMessageComponent() {
  const me = useChat((state) => state.me);
  const isKeyboardOpen = useKeyboardOpen();

  // Must stay above the early return. Effects also run for a component that renders null, which is
  // just when this one has something to save.
  useEffect(() => {
    if (isKeyboardOpen) prefs.isShowBottomGuideShowed.of(me).set(true);
  }, [isKeyboardOpen, me]);

  if (isKeyboardOpen) return null;
  return (
    <div className={styles.guide}>
      <section className={styles.card}>
        <Engraving icon="PrivacyIcon" className={styles.shield} />
        <h2>{translateText("START_A_PRIVATE_CHAT")}</h2>
        <p>{translateText("SEND_SECURE_MESSAGES")}</p>
      </section>
      {!prefs.isShowBottomGuideShowed.of(me).get() && (
        <p aria-hidden className={styles.pointer}>
          {translateText("STICKERS")}
          <Icon name="arrow-down" size={16} />
        </p>
      )}
    </div>
  );
}
