/*
 * Tells a logged-out user so and offers the remembered account beneath. A press hands openAccount
 * the name and number separately, along with the whole record as userInfo.
 */
import { translateText } from "@/core/texts";
import type { RememberedAccountRecord } from "@/db/accounts/rememberedRow";
import { LastAccountSubComponent } from "../quickLogin/LastAccountSubComponent";
import { openAccount } from "../switch/openAccount";
import styles from "./landing.module.css";

export function LastAccountComponent({ lastUser }: { lastUser: RememberedAccountRecord }) {
  const { userName, userNumber } = lastUser;
  return (
    <div className={styles.lastAccount}>
      <p>{translateText("YOU_BEEN_LOGGED_OUT")}</p>
      <LastAccountSubComponent
        lastUser={lastUser}
        onPress={() => openAccount({ userName, userNumber, userInfo: lastUser }, true)}
      />
    </div>
  );
}
