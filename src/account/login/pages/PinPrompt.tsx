import { translateText } from "@/core/texts";
import type { AvatarOwner } from "@/ui/kit/avatar/avatarRules";
import { takeFocus } from "@/ui/kit/layers/focus";
import { AccountPill } from "../../lock/AccountPill";
import styles from "../login.module.css";

/** What stands above the boxes wherever the server checks a PIN. */
export function PinPrompt({ user, pinLength }: { user?: AvatarOwner; pinLength: number }) {
  return (
    <>
      {user?.userName && <AccountPill user={user} />}
      <div ref={takeFocus} tabIndex={-1} className={styles.prompt}>
        <h1>{translateText("VERIFICATION_PIN")}</h1>
        <p className={styles.explanation}>
          {translateText("ENTER_VERIFICATION_PIN_THIS_ACCOUNT", pinLength)}
        </p>
      </div>
    </>
  );
}
