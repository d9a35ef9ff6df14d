import { translateText } from "@/core/texts";
import type { AvatarOwner } from "@/ui/kit/avatar/avatarRules";
import { takeFocus } from "@/ui/kit/layers/focus";
import { AccountPill } from "../../lock/AccountPill";
import styles from "../login.module.css";

interface PinPromptProps {
  user?: AvatarOwner;
  pinLength: number;
  title?: string;
  /** What the PIN is asked for, where that doesn't go without saying. Empty where the panel says it below the boxes. */
  reason?: string;
}

/** What stands above the boxes wherever the app isn't locked, and asks for a PIN all the same. */
export function PinPrompt({ user, pinLength, title, reason }: PinPromptProps) {
  return (
    <>
      {user?.userName && <AccountPill user={user} />}
      <div ref={takeFocus} tabIndex={-1} className={styles.prompt}>
        <h1>{title ?? translateText("VERIFICATION_PIN")}</h1>
        {reason !== "" && (
          <p className={styles.explanation}>
            {reason ?? translateText("ENTER_VERIFICATION_PIN_THIS_ACCOUNT", pinLength)}
          </p>
        )}
      </div>
    </>
  );
}
