/*
 * Lets the user choose whom to write to, from the contacts or by way of the number pad. The rows
 * come without call buttons, so both a tap on a row and its message button lead to the chat.
 */
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useLeave } from "@/ui/shell/navigation/place";
import { openNumberPad } from "../add/ways";
import { FreindsListComponent } from "./FreindsListComponent";

export function DirectMessage() {
  return (
    <Screen data-testid="directMsg_View_1">
      <SettingHeaderComponent title={translateText("NEW_MESSAGE")} onBack={useLeave()}>
        <IconButton name="Keypad" label={translateText("FIND_BY_QUON")} onClick={openNumberPad} />
      </SettingHeaderComponent>
      <FreindsListComponent hideCallOptions />
    </Screen>
  );
}
