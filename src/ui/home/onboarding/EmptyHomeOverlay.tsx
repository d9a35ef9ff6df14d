/*
 * Fills the room under the chats with an invitation to add a contact and the strip of shortcuts.
 * Both give way together while the keyboard is open.
 */
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Logo } from "@/ui/kit/marks/Brand";
import { useKeyboardOpen } from "@/ui/shell/keyboard";
import { showAddFriendOptions } from "../actions/entries";
import { EmptyHomeOptions } from "./EmptyHomeOptions";
import styles from "./onboarding.module.css";

function EmptyHomeScreen() {
  return (
    <section className={styles.invitation}>
      <h2>{translateText("BUILD_YOUR_PRIVATE_NETWORK")}</h2>
      <AppButton compact iconName="plus" className={styles.invite} onClick={showAddFriendOptions}>
        {translateText("ADD_ANOTHER_CONTACT")}
      </AppButton>
      <small>{translateText("SECURE_ENCRYPTED_GLOBAL")}</small>
      <span className={styles.seal} data-theme="dark">
        <Logo size={24} />
      </span>
    </section>
  );
}

/** Under a short list. It takes its own room, so that it never covers a chat. */
export function EmptyHomeOverlay() {
  // This unmounts the strip too, so it starts from a fresh reading of the shortcuts when the
  // keyboard closes. Nothing in it may rely on state that outlasts typing.
  if (useKeyboardOpen()) return null;
  return (
    <div className={styles.underList}>
      <EmptyHomeScreen />
      <EmptyHomeOptions />
    </div>
  );
}
