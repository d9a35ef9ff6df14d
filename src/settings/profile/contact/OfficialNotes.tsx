/*
 * Tells the reader whether an official account is the support or the team, and puts the list of
 * official numbers between two caution texts. Accounts that send updates also get a switch, which
 * reads the own record and hands a change to `changeSetting` as a request and a local write.
 */
import { OfficialNumbers } from "@/account/number/OfficialNumbers";
import { apiService } from "@/api";
import { corvelService, useOwnRecord } from "@/core/corvel";
import { ifTechSupport } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { Block } from "@/ui/kit/rows/SettingListItem";
import { isOn } from "@/wire/json";
import { AccountSwitch } from "../../page/AccountSwitch";
import { changeSetting } from "../../page/changeSetting";
import styles from "./contact.module.css";
import { sendsUpdates } from "./offers";

function UnsubscribeButton() {
  // The default applies only when the field is absent, which then counts as true; a stored false
  // or null is passed on as it is.
  const { enableMkt = true } = useOwnRecord();
  return (
    <Block>
      <AccountSwitch
        text={translateText("SEND_FUTURE_UPDATES")}
        isOn={isOn(enableMkt)}
        change={(isWanted) =>
          changeSetting({
            send: () => apiService.updateMarketingMode(isWanted),
            apply: () => corvelService.set({ enableMkt: isWanted }),
          })
        }
      />
    </Block>
  );
}

/** On the pages of our own accounts: how to tell them from others who say they are. */
export function OfficialNotes({ userNumber }: { userNumber: string }) {
  // Whatever is not support gets the team label, so the caller has to make sure that the number is
  // an official one.
  const label = ifTechSupport(userNumber)
    ? "OFFICIAL_YARVO_SUPPORT_ACCOUNT"
    : "OFFICIAL_YARVO_TEAM_ACCOUNT";
  return (
    <>
      <p className={styles.official}>{translateText(label)}</p>
      <Block>
        <div className={styles.caution}>
          <p>{translateText("QUON_CAUTION_1")}</p>
          <OfficialNumbers />
          <p>{translateText("QUON_CAUTION_6")}</p>
        </div>
      </Block>
      {sendsUpdates(userNumber) && <UnsubscribeButton />}
    </>
  );
}
