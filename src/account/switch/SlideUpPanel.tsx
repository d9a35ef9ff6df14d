/*
 * Lists the accounts in a panel with a row for adding another below them. Choosing and adding go
 * straight to the callbacks it was opened with.
 */
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { AddAccountRow } from "./AddAccountRow";
import type { SwitchPanelProps } from "./accounts";
import { SwitchedAccountItem } from "./SwitchedAccountItem";
import styles from "./switch.module.css";
import { useAccounts } from "./useAccounts";

/**
 * Merged into the modal types, which is what lets `PropsOfModal` find this panel's props by name.
 */
declare module "@/core/modals" {
  interface ModalProps {
    SlideUpPanel: SwitchPanelProps;
  }
}

export function SlideUpPanel({ onAccSelect, addNewAccount }: PropsOfModal<"SlideUpPanel">) {
  // The setter lets a removed account vanish from the list at once.
  const [accounts, setAccounts] = useAccounts();
  // Draws nothing until there is a list.
  if (!accounts) return null;

  return (
    <div className={styles.panel}>
      <h2>{translateText("SWITCH_YARVO_NUMBERS")}</h2>
      <ul className={styles.list}>
        {accounts.map((item) => (
          <li key={item.userNumber}>
            <SwitchedAccountItem
              item={item}
              onAccSelect={onAccSelect}
              onRemoved={() => setAccounts(accounts.filter((other) => other !== item))}
            />
          </li>
        ))}
      </ul>
      <div className={styles.list}>
        <AddAccountRow onPress={addNewAccount} />
      </div>
    </div>
  );
}
