/*
 * Offers one switch for `stealthWipeout` with an explanation below it. Both directions ask for
 * confirmation in their own words; then switching on saves the protection here, and switching off
 * goes to the shared `endProtection`.
 */
import { alertService } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { translateText } from "@/core/texts";
import { setProtection } from "@/services/security/protections";
import { Block } from "@/ui/kit/rows/SettingListItem";
import { isOn } from "@/wire/json";
import { AccountSwitch } from "../page/AccountSwitch";
import { attemptHere, tellNotSaved } from "../page/changeSetting";
import { Explanation, SettingPage, useShownRecord } from "../page/SettingPage";
import { endProtection } from "./endProtection";

/**
 * The second entry has no title, so it reads on from the first.
 */
const EXPLANATION = [
  { title: "WHAT_IS_REMOTE_WIPEOUT", text: "STEALTH_WIPEOUT_DESCRIPTION_ONE" },
  { text: "STEALTH_WIPEOUT_DESCRIPTION_TWO" },
] as const;

async function change(isEnabled: boolean): Promise<void> {
  // This comes before the question, so a concealing session sees only the not-saved message and
  // changes nothing.
  if (isConcealing()) return tellNotSaved();
  const isConfirmed = await alertService.ask({
    title: translateText("STEALTH_WIPEOUT"),
    message: translateText(
      isEnabled ? "STEALTH_WIPEOUT_ENABLE_PROMPT" : "STEALTH_WIPEOUT_DISABLE_PROMPT",
    ),
    confirmText: translateText(isEnabled ? "YES" : "CONFIRM"),
    cancelText: translateText(isEnabled ? "NO" : "CANCEL"),
  });
  // Declining leaves the stored setting as it was, in either direction.
  if (!isConfirmed) return;
  // Switching off ends here, so the line below can pass a plain true.
  if (!isEnabled) return endProtection("stealthWipeout");
  await attemptHere("Hiding the chats offline", () => setProtection("stealthWipeout", true));
}

export function StealthWipeout() {
  const { stealthWipeout } = useShownRecord();
  return (
    <SettingPage title="STEALTH_WIPEOUT" icon="remoteWipeoutG">
      <Block>
        <AccountSwitch
          text={translateText("STEALTH_WIPEOUT")}
          isOn={isOn(stealthWipeout)}
          change={change}
        />
      </Block>
      <Explanation of={EXPLANATION} />
    </SettingPage>
  );
}
