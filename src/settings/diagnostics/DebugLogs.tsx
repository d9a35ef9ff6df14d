/*
 * Switches debug logs on or off for the current account and leads to the list of log files. A
 * toggle updates the stored preference, the global flag and the switch together. While
 * isConcealing() holds, the page shows logs as off and refuses changes.
 */
import { useState } from "react";
import { currentUserNumber } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { Block, SettingListItem, SettingSwitch } from "@/ui/kit/rows/SettingListItem";
import { tellNotSaved } from "../page/changeSetting";
import { Explanation, SettingPage } from "../page/SettingPage";

const EXPLANATION = [
  { text: "DEBUG_LOGS_ONE" },
  { title: "DEBUG_LOGS_TWO", text: "DEBUG_LOGS_THREE" },
] as const;

export function DebugLogs() {
  const stored = prefs.enableDebugLogs.of(currentUserNumber());
  // Worked out once, when the page opens: a stored true still shows as off while concealing, which
  // also disables the row for the files.
  const [isOn, setOn] = useState(() => stored.get() && !isConcealing());

  function toggle(value: boolean): void {
    // Asked again at each toggle, since the state may have changed after opening. Returning before
    // the three writes below keeps them in step with each other.
    if (isConcealing()) {
      tellNotSaved();
      return;
    }
    stored.set(value);
    globalState.currentUserDebugLogsEnabled = value;
    setOn(value);
  }

  return (
    <SettingPage title="DEBUG_LOGS" icon="Advanced">
      <Block>
        <SettingSwitch
          text={translateText("ENABLE_DEBUG_LOGS")}
          controlled
          defaultValue={isOn}
          callback={toggle}
        />
        <SettingListItem
          text={translateText("DEBUG_LOG_FILES")}
          disabled={!isOn}
          onClick={() => navigationEmit({ type: "push", routeName: Screens.DebugLogsScreen })}
        />
      </Block>
      <Explanation of={EXPLANATION} />
    </SettingPage>
  );
}
