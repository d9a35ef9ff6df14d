/*
 * Lists the accounts that the phone offers, opens the one that is pressed and takes one off the
 * list by a swipe action. The list is there at the first draw, while the records with the pictures
 * are read from the database afterwards and matched by userNumber. Two buttons below lead to a new
 * account or to the login by number. Page and delete question use the same form of the number,
 * masked or not.
 */
import { useEffect, useState } from "react";
import { plainAlerts } from "@/core/alerts";
import { Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import type { RememberedAccountRecord } from "@/db/accounts/rememberedRow";
import { hideYarvoSplash } from "@/services/device/surface";
import {
  deleteRememberedAccount,
  getOfferedAccounts,
  type RememberedName,
} from "@/services/session/rememberedList";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Logo } from "@/ui/kit/marks/Brand";
import { SwipeRow } from "@/ui/kit/rows/SwipeRow";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { formatNumber, maskedNumber } from "@/wire/numbers";
import { begin } from "../login/begin";
import { openAccount } from "../switch/openAccount";
import { AccountBar } from "./AccountBar";
import styles from "./quickLogin.module.css";

declare module "@/core/navigation" {
  interface RouteParams {
    /** The phone has recognised its owner, who may have forgotten the Quons. */
    AccountSelection: { isRecognised: boolean } | undefined;
  }
}

/**
 * Keeps the first entry of each number: of A, B, A the last is dropped, since findIndex gives 0
 * for it and its own index is 2. The number is also the key of the rows below, and keys must
 * differ.
 */
function distinctAccounts(): RememberedName[] {
  return getOfferedAccounts().filter(
    ({ userNumber }, index, all) => all.findIndex((one) => one.userNumber === userNumber) === index,
  );
}

export function AccountSelection({ params }: ScreenProps<"AccountSelection">) {
  // Without params the number stays masked.
  const shownNumber = params?.isRecognised ? formatNumber : maskedNumber;
  // Passed and not called, so React runs it for the first draw only; onDelete has to read the list
  // again itself.
  const [accounts, setAccounts] = useState(distinctAccounts);
  /** The list itself has no pictures. */
  const [records, setRecords] = useState<readonly RememberedAccountRecord[]>([]);
  useEffect(hideYarvoSplash, []);
  // The void keeps the promise from being returned, which React would take for a cleanup function.
  // Until the records are there, a row makes do with the account from the list.
  useEffect(() => void dbService.getRememberdAccounts().then(setRecords), []);

  /** Only takes the account off the list: its chats stay on the device. */
  async function onDelete({ userNumber }: RememberedName): Promise<void> {
    const isSure = await plainAlerts.ask({
      title: "Yarvo",
      message: translateText(
        "ARE_YOU_SURE_YOU_WANT_TO_DELETE_QUON_PERMANENTLY",
        shownNumber(userNumber),
      ),
      confirmText: translateText("YES"),
      cancelText: translateText("NO"),
    });
    if (!isSure) return;
    await deleteRememberedAccount(userNumber);
    // Read again only after the deletion has been awaited, or the account could still be in the
    // list.
    setAccounts(distinctAccounts());
  }

  // The sentence above LOGIN depends on the list: once the last account is deleted, it changes
  // from DIFFERENT_ACCOUNT to ALREADY_HAVE_AN_ACCOUNT.
  return (
    <Screen className={styles.accounts} data-testid="accounts_SafeAreaView_1">
      <SettingHeaderComponent hideBorder onBack={useLeave()} />
      <div className={styles.heading} data-testid="accounts_View_1">
        <Logo size={54} />
        <h1 data-testid="accounts_Text_1">{translateText("YOUR_ACCOUNTS")}</h1>
      </div>
      <ScrollArea className={styles.list} data-testid="accounts_ScrollView_1">
        {accounts.map((account) => (
          <SwipeRow
            key={account.userNumber}
            label={account.userName}
            actions={[
              {
                icon: "Erase-01",
                label: translateText("FORGET_ACCOUNT"),
                color: "var(--swipe-terminate)",
                testId: "messageComponent_View_1",
                onPress: () => void onDelete(account),
              },
            ]}
          >
            <div className={styles.row}>
              <AccountBar
                user={
                  records.find(({ userNumber }) => userNumber === account.userNumber) ?? account
                }
                number={shownNumber(account.userNumber)}
                onPress={() => openAccount(account)}
              />
            </div>
          </SwipeRow>
        ))}
      </ScrollArea>
      <div className={styles.choices} data-testid="accounts_View_6">
        <AppButton onClick={() => begin(Screens.registerNumberScreen)}>
          {translateText("CREATE_NEW_ACCOUNT")}
        </AppButton>
        <p data-testid="accounts_Text_5">
          {translateText(accounts.length > 0 ? "DIFFERENT_ACCOUNT" : "ALREADY_HAVE_AN_ACCOUNT")}
        </p>
        <AppButton
          variant="soft"
          data-testid="accounts_Text_6"
          onClick={() => begin(Screens.loginNumberScreen)}
        >
          {translateText("LOGIN")}
        </AppButton>
      </div>
    </Screen>
  );
}
