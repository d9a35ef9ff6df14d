/*
 * Shows a password field with a link to the recovery of a forgotten password. What is typed goes
 * into local state and back into the field, and isn't handed to any other page or request. The
 * link and the back button are the two ways on from here.
 */
import { useState } from "react";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { Logo } from "@/ui/kit/marks/Brand";
import { useLeave } from "@/ui/shell/navigation/place";
import { LoginHeader } from "../../login/LoginHeader";
import styles from "../../login/login.module.css";
import { PasswordTextInput } from "../../widgets/PasswordTextInput";
import recoveryStyles from "../recovery.module.css";

/** A place to type a password and to recover it. It checks nothing: the sign-in has its own page. */
export function VerifyPassword() {
  // Can be undefined, hence the optional call in the header's `onBack`.
  const leave = useLeave();
  // Lives as long as this page is mounted, so an unmounted page comes back with an empty field.
  // The recovery link doesn't pass the text along either.
  const [password, setPassword] = useState("");
  return (
    <Screen>
      <LoginHeader onBack={() => leave?.()} />
      <ScrollArea className={styles.page}>
        <Logo size={34} className={recoveryStyles.logo} />
        <h1>{translateText("ENTER_YOUR_PASSWORD")}</h1>
        <div className={styles.entry}>
          <PasswordTextInput
            showPasswordIcon
            placeHolder="PASSWORD"
            value={password}
            callback={setPassword}
          />
        </div>
        <TextButton
          className={styles.forgot}
          onClick={() =>
            navigationEmit({
              type: "navigate",
              routeName: Screens.forgotPassword,
              params: { initialSwiperIndex: 2 },
            })
          }
        >
          {translateText("FORGOT_PASSWORD")}
        </TextButton>
      </ScrollArea>
    </Screen>
  );
}
