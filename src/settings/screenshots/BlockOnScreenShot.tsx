/*
 * Edits the screenshot policy as a draft over the stored settings. Tapping a card puts its mode
 * into the draft, and a card with a list also opens the contact selector, whose answer is merged
 * into the same draft. Nothing is stored until Save, which is enabled only while draft and stored
 * policy differ. Leaving goes through useUnsaved, which gets the same save and leave steps.
 */
import { useState } from "react";
import { checkFeatureAccess } from "@/core/corvel/featureAccess";
import { navigationEmit } from "@/core/navigation";
import { type TextKey, translateText } from "@/core/texts";
import type { SsBlockGlobalSetting } from "@/db/screenshots/policy";
import { saveScreenshotPolicy } from "@/services/security/screenshotSettings";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { useLeave } from "@/ui/shell/navigation/place";
import { useUnsaved } from "@/ui/shell/navigation/useUnsaved";
import { ESSBlockMode } from "@/wire/enums";
import { attemptHere } from "../page/changeSetting";
import { SettingPage } from "../page/SettingPage";
import { isSamePolicy } from "./lists";
import { useStoredSettings } from "./useStoredSettings";

interface Card {
  mode: ESSBlockMode;
  title: TextKey;
  description: TextKey;
  /**
   * The policy field that this mode reads its people from. A card without it opens no selector.
   */
  list?: "excludedNumbers" | "specificNumbers";
}

const CARDS: readonly Card[] = [
  {
    mode: ESSBlockMode.BLOCK_EVERYONE,
    title: "DISABLE_SCREENSHOTS_FOR_EVERYONE",
    description: "DISABLE_SCREENSHOTS_FOR_EVERYONE_DESC",
  },
  {
    mode: ESSBlockMode.EVERYONE_EXCLUDE,
    title: "DISABLE_FOR_EVERYONE_EXCEPT",
    description: "DISABLE_FOR_EVERYONE_EXCEPT_DESC",
    list: "excludedNumbers",
  },
  {
    mode: ESSBlockMode.SPECIFIC_CONTACT,
    title: "DISABLE_FOR_SELECTED_CONTACTS",
    description: "DISABLE_FOR_SELECTED_CONTACTS_DESC",
    list: "specificNumbers",
  },
  {
    mode: ESSBlockMode.OFF,
    title: "NO_SCREENSHOT_PROTECTION",
    description: "NO_SCREENSHOT_PROTECTION_DESC",
  },
];

interface PolicyProps {
  policy: SsBlockGlobalSetting;
  onChange(changes: Partial<SsBlockGlobalSetting>): void;
}

function Policy({ policy, onChange }: PolicyProps) {
  // Both lists go along whatever the mode, and onChange is the callback, so the selector may
  // return just the fields it changed.
  function editList(mode: ESSBlockMode): void {
    const { excludedNumbers, specificNumbers } = policy;
    navigationEmit({
      type: "navigate",
      routeName: "ssBlockContactSelector",
      params: { mode, excludedNumbers, specificNumbers, callBack: onChange },
    });
  }

  return CARDS.map(({ mode, title, description, list }) => {
    // Counts the card's own list, even when another mode is chosen. With mode OFF and three
    // excludedNumbers, the "except" card still offers to edit its 3 contacts, and doing so doesn't
    // pick that mode by itself.
    const count = list ? policy[list].length : 0;
    return (
      <Block key={mode} note={translateText(description)}>
        <SettingListItem
          text={translateText(title)}
          aria-pressed={mode === policy.mode}
          showAdded={mode === policy.mode}
          DontShowArrow
          onClick={() => {
            // The mode enters the draft before the selector opens, so it holds even if the
            // callback is never called.
            onChange({ mode });
            if (list) editList(mode);
          }}
        />
        {count > 0 && (
          <SettingListItem
            text={translateText("SOME_CONTACTS", count)}
            value={translateText("EDIT")}
            onClick={() => editList(mode)}
          />
        )}
      </Block>
    );
  });
}

/** Whose phones are asked to block screenshots of their chat with this account. */
export function BlockOnScreenShot() {
  const leave = useLeave();
  const [stored] = useStoredSettings();
  const [changes, setChanges] = useState<Partial<SsBlockGlobalSetting>>({});
  const [isSaving, setSaving] = useState(false);
  // Undefined until the settings are loaded, which keeps the cards hidden and Save disabled. After
  // that only touched fields are replaced: changes of { mode } leave both stored lists as they
  // are.
  const policy = stored && { ...stored, ...changes };
  // Compares contents and not edits, so choosing another mode and then the first one again counts
  // as unchanged. The order in a list doesn't matter either.
  const isChanged = Boolean(policy && stored && !isSamePolicy(policy, stored));

  async function handleSave(): Promise<void> {
    if (!policy) return;
    setSaving(true);
    await attemptHere("Saving the screenshot policy", async () => {
      // Leaving waits for the save. If it fails, leave is skipped and the page stays open with the
      // draft intact.
      await saveScreenshotPolicy(policy);
      leave?.();
    });
    setSaving(false);
  }

  // During a save asks is false, because handleSave calls leave while the draft may still differ
  // from the stored policy.
  const goBack = useUnsaved({
    isChanged,
    asks: !isSaving,
    save: () => void handleSave(),
    leave,
  });

  return (
    <SettingPage
      title="SCREENSHOT_PROTECTION"
      icon="ScreenShotProtection"
      lead="SCREENSHOTS_NOT_ENFORCED"
      onBack={goBack}
      action={
        <TextButton disabled={!isChanged || isSaving} onClick={handleSave}>
          {translateText("SAVE")}
        </TextButton>
      }
    >
      {policy && (
        <Policy
          policy={policy}
          onChange={(more) => setChanges((earlier) => ({ ...earlier, ...more }))}
        />
      )}
      {policy && checkFeatureAccess("screenShotBlock") && (
        <Block note={translateText("BLOCK_UPON_SCREENSHOT_DESC")}>
          <SettingListItem
            text={translateText("BLOCK_UPON_SCREENSHOT")}
            onClick={() => navigationEmit({ type: "navigate", routeName: "blockUponScreenShot" })}
          />
        </Block>
      )}
    </SettingPage>
  );
}
