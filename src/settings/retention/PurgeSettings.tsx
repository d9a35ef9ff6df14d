/*
 * Shows the purge age as a period page and saves what is picked there. The page hands save a
 * number of seconds as text, or an empty string for off. The server call and the local steps go to
 * changeSetting together, and the local ones store the age, read it back into the page and tell
 * the account's other devices.
 */
import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { EListners } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { emitPurgeMessageSync } from "@/messaging/telling/ownDevices";
import { choosePurgeAge } from "@/services/retention/purge";
import { changeSetting } from "../page/changeSetting";
import { PeriodPage } from "./PeriodPage";
import { useStoredPeriod } from "./useStoredPeriod";

const storedAge = () => prefs.PURGE_MESSAGE_ID.of(currentUserNumber()).get();

export function PurgeSettings() {
  const { chosen, refresh } = useStoredPeriod(storedAge, EListners.purgeMessageEvent);
  const { purgeDurations } = globalState;
  const usual = String(purgeDurations.P_30.durationSeconds);

  function save(purge: string): Promise<boolean> {
    // Read once at the start, so the age is stored for this account even if another is current
    // when apply runs.
    const account = currentUserNumber();
    return changeSetting({
      // Off still sends an age: an empty purge becomes the usual one, with isPurge false.
      send: () => apiService.updateUser({ purge: purge || usual, isPurge: purge !== "" }),
      apply() {
        choosePurgeAge(account, purge);
        refresh();
        inBackground("Telling the other devices", emitPurgeMessageSync(purge));
      },
    });
  }

  return (
    <PeriodPage
      title="PURGE_MESSAGE"
      icon="Purge"
      explanation="PURGE_MESSAGE_DESC"
      periods={Object.values(purgeDurations).map(({ durationSeconds, durationDays }) => ({
        value: String(durationSeconds),
        text: translateText("OLDER_THAN_N_DAYS", durationDays),
      }))}
      chosen={chosen}
      usual={usual}
      save={save}
    />
  );
}
