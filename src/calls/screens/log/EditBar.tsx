/*
 * Shows how many calls are selected and deletes them after a question. The parent decides whether
 * the selection stands for the whole tab, which changes both the wording and the way of deleting.
 */
import { alertFailure } from "@/api/tellFailure";
import { alertService } from "@/core/alerts";
import { translateText } from "@/core/texts";
import { deleteCalls, deleteEveryCall } from "@/services/callLogs/deletion";
import { withMainSpinner } from "@/services/device/spinner";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import styles from "./log.module.css";
import type { Selected } from "./useSelection";

interface EditBarProps {
  selected: Selected;
  /** The whole tab is to go, with the calls that are too old for the list. */
  areAllSelected: boolean;
  isMissedTab: boolean;
  onErased(): void;
}

export function EditBar({ selected, areAllSelected, isMissedTab, onErased }: EditBarProps) {
  async function erase(): Promise<void> {
    const isWanted = await alertService.ask({
      message: translateText(areAllSelected ? "ALERT38" : "DELETE_SELECTED_LOGS"),
      confirmText: translateText("DELETE"),
      style: "destructive",
    });
    // Declining leaves the selection as it was.
    if (!isWanted) return;
    // In the missed tab, deleting everything is limited to missed calls.
    const erasing = () =>
      areAllSelected
        ? deleteEveryCall({ isMissedOnly: isMissedTab })
        : deleteCalls([...selected.values()]);
    // onErased ends the selection, so it runs only on success. After a failure the same calls are
    // still selected for another try.
    await withMainSpinner(erasing).then(onErased, (error: unknown) =>
      alertFailure("Deleting calls", error),
    );
  }

  return (
    <div className={styles.editBar}>
      <span role="status">{translateText("COUNT_SELECTED", selected.size)}</span>
      <TextButton className={styles.erase} disabled={selected.size === 0} onClick={erase}>
        {translateText("DELETE")}
      </TextButton>
    </div>
  );
}
