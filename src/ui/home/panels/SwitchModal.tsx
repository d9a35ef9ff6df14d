/*
 * Shows the accounts known to this device in a panel, with a button for the settings and a row for
 * adding another account. The list comes from `useAccounts`, while choosing, adding and closing
 * are passed up through the props.
 */
import { AddAccountRow } from "@/account/switch/AddAccountRow";
import type { SwitchPanelProps } from "@/account/switch/accounts";
import { SwitchedAccountItem } from "@/account/switch/SwitchedAccountItem";
import { useAccounts } from "@/account/switch/useAccounts";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { Scrim } from "@/ui/kit/layers/Layer";
import { useLeave } from "@/ui/shell/navigation/place";
import styles from "./panels.module.css";

/**
 * Declaration merging registers the props under the modal's name, so the type sits beside the
 * component that uses them.
 */
declare module "@/core/modals" {
  interface ModalProps {
    SwitchModal: SwitchPanelProps;
  }
}

/** The remembered accounts, hanging from the home header. */
export function SwitchModal(props: SwitchPanelProps) {
  const [accounts] = useAccounts();

  // The panel is told to close before the settings are opened.
  function openSettings(): void {
    props.onClose("CLOSE");
    props.settingNavigation();
  }

  // `useLeave` is a hook called within the markup, so the scrim has to stay outside the condition
  // on `accounts`. Until there is a list, the scrim stands alone.
  return (
    <>
      <Scrim onPress={useLeave()} />
      {accounts && (
        <div className={styles.accounts}>
          <header>
            <h2 className="one-line">{translateText("SWITCH_YARVO_NUMBERS")}</h2>
            <IconButton
              name="Settings-01"
              label={translateText("SETTINGS")}
              onClick={openSettings}
            />
          </header>
          <ul>
            {accounts.map((item) => (
              <li key={item.userNumber}>
                <SwitchedAccountItem item={item} onAccSelect={props.onAccSelect} fromHomeScreen />
              </li>
            ))}
          </ul>
          <div className={styles.add}>
            <AddAccountRow compact onPress={props.addNewAccount} />
          </div>
        </div>
      )}
    </>
  );
}
