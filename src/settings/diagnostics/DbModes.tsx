/*
 * Lists the journal modes and marks the one in force. The mode is read when the page opens, and a
 * tap asks the database for another. The mark follows what the database answers, not what was
 * tapped.
 */
import { useEffect, useState } from "react";
import { showMessage } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { DBJOURNALMODES, dbService } from "@/db";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { SettingPage } from "../page/SettingPage";

/** Which journal the database keeps. Another would risk the file, so the database stays with it. */
export function DbModes() {
  const [inForce, setInForce] = useState("");
  useEffect(
    () => inBackground("Reading the journal mode", dbService.getSelectedDbMode().then(setInForce)),
    [],
  );

  async function choose(mode: string): Promise<void> {
    // The answer is the mode that holds afterwards, which can differ from the one asked for.
    // Marking `mode` instead would show a change that didn't happen.
    const kept = await dbService.setDbJournalMode(mode);
    setInForce(kept);
    // A word is needed only on a refusal; otherwise the moved mark tells enough.
    if (kept !== mode) showMessage(translateText("DB_MODE_KEPT", kept), "neutral");
  }

  return (
    <SettingPage title="DB_MODES">
      <Block>
        {Object.values(DBJOURNALMODES).map((mode) => (
          <SettingListItem
            key={mode}
            text={mode}
            showAdded={mode === inForce}
            DontShowArrow
            onClick={() => inBackground("Choosing a journal mode", choose(mode))}
          />
        ))}
      </Block>
    </SettingPage>
  );
}
