/*
 * Shows the introduction to backup as a page of its own. Once the keys are ready,
 * BackupSettingsScreen replaces it, so going back doesn't lead to the introduction again.
 */
import { navigationEmit } from "@/core/navigation";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useLeave } from "@/ui/shell/navigation/place";
import { BackupGetStarted } from "./BackupGetStarted";

export function GetStartedBackup() {
  return (
    <Screen>
      <SettingHeaderComponent onBack={useLeave()} />
      <BackupGetStarted
        onReady={() => navigationEmit({ type: "replace", routeName: "BackupSettingsScreen" })}
      />
    </Screen>
  );
}
