/*
 * Lets the owner choose after which period the account self-destructs, with two pages of warnings
 * wired in as the question before switching on. An empty duration goes to turnOff and any other
 * value to the switching-on request. Both ways end in announce, which shows the stored period
 * again and tells the other devices.
 */
import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { EListners } from "@/core/channels";
import type { Corvel } from "@/core/corvel";
import { turnOffSelfDestruction, turnOnSelfDestruction } from "@/core/corvel/accountSettings";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { durationText } from "@/core/texts";
import { emitSelfDestructSync } from "@/messaging/telling/ownDevices";
import { changeSetting } from "../page/changeSetting";
import { useShownRecord } from "../page/SettingPage";
import { useWarnings, type Warning } from "../page/Warnings";
import { PeriodPage } from "./PeriodPage";
import { useStoredPeriod } from "./useStoredPeriod";

/**
 * Handed to save like a picked durationId. If the table has no such key, it counts as 2592000
 * seconds, which is 30 days.
 */
const FIRST_PERIOD = "2592000";

const warningsFor = ({ isPsdChange }: Corvel): Warning[] => [
  {
    heading: "SELF_DESTRUCT_WARNING",
    texts: ["SELF_DESTRUCT_WARNING_ONE", "SELF_DESTRUCT_WARNING_TWO"],
  },
  {
    heading: "CONFIRMATION",
    texts: [
      "SELF_DESTRUCT_WARNING_THREE",
      "SELF_DESTRUCT_WARNING_FOUR",
      ...(isPsdChange ? (["ACCOUNT_HAS_A_PASSWORD"] as const) : []),
      "SELF_DESTRUCT_WARNING_FIVE",
    ],
  },
];

const storedPeriod = () => prefs.SELF_DESTRUCTION_ID.of(currentUserNumber()).get();

export function SelfDestruct() {
  const { chosen, refresh } = useStoredPeriod(storedPeriod, EListners.emitSelfDestruct);
  const warnings = useWarnings(warningsFor(useShownRecord()));
  const { selfDestructDurations } = globalState;

  // Has to run after the local setting is changed, because refresh reads the stored period and
  // would otherwise show the earlier one.
  function announce(durationId: string): void {
    refresh();
    inBackground("Telling the other devices", emitSelfDestructSync(durationId));
  }

  const turnOff = () =>
    changeSetting({
      send: () => apiService.updateUser({ isSelfDestruct: false }),
      apply() {
        turnOffSelfDestruction();
        announce("");
      },
    });

  function save(durationId: string): Promise<boolean> {
    if (!durationId) return turnOff();
    // The table is asked first, since a durationId is a key and need not be a number of seconds.
    // An id missing there is itself read as seconds, so "86400" gives 86400.
    const seconds = selfDestructDurations[durationId]?.durationSeconds ?? Number(durationId);
    return changeSetting({
      send: () => apiService.updateUser({ selfDestruct: durationId, isSelfDestruct: true }),
      apply() {
        turnOnSelfDestruction(durationId, seconds);
        announce(durationId);
      },
    });
  }

  return (
    <PeriodPage
      title="SELF_DESTRUCT"
      icon="SelfDestruct"
      explanation="SELF_DESTRUCT_DESCRIPTION"
      periods={Object.values(selfDestructDurations).map(({ durationId, durationDays }) => ({
        value: durationId,
        text: durationText(durationDays, "day"),
      }))}
      chosen={chosen}
      usual={FIRST_PERIOD}
      warn={warnings.ask}
      save={save}
    >
      {warnings.element}
    </PeriodPage>
  );
}
