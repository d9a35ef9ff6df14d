/*
 * Manages the list of people whom a screenshot locks out, with a search field and a remove button
 * for each contact on it. Adding through the selector and removing here both end in change, which
 * shows the new list first and then saves it. An empty list shows an introduction with an add
 * button instead.
 */
import { useState } from "react";
import { PersonWithButton } from "@/contacts/list/PersonWithButton";
import { matching } from "@/contacts/list/search";
import { useContacts } from "@/contacts/list/useContacts";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { saveBlockUponScreenshot } from "@/services/security/screenshotSettings";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { SearchBarComponent } from "@/ui/kit/fields/SearchBarComponent";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { attemptHere } from "../page/changeSetting";
import { Explanation, SettingPage } from "../page/SettingPage";
import styles from "./screenshots.module.css";
import { useStoredSettings } from "./useStoredSettings";

const INTRODUCTION = [{ text: "BLOCK_UPON_SS_INTRO" }, { text: "BLOCK_UPON_SS_PRIVACY" }] as const;

/** Whom a screenshot locks out of the chat with this account. Each change applies at once. */
export function BlockUponScreenShot() {
  const { contacts, isLoading } = useContacts();
  const [stored, setStored] = useStoredSettings();
  const [search, setSearch] = useState("");
  // Also empty while the settings are still loading. The introduction therefore checks stored as
  // well, or it would flash up before a filled list.
  const numbers = stored?.blockUponNumbers ?? [];
  // Numbers without a contact get no row but stay in the list: removing somebody filters numbers,
  // not listed, and so keeps them.
  const listed = contacts.filter(({ userNumber }) => numbers.includes(userNumber));
  const shown = matching(listed, search);

  async function change(blockUponNumbers: readonly string[]): Promise<void> {
    // Shown before it is saved. With "1" and "2" on the list, removing "1" leaves "2" on the page
    // at once, and a failed save brings both back.
    setStored((settings) => settings && { ...settings, blockUponNumbers });
    // Set only after the save has resolved. The code after attemptHere has no other sign of
    // whether the work succeeded.
    let isSaved = false;
    await attemptHere("Saving who is locked out", async () => {
      await saveBlockUponScreenshot(blockUponNumbers);
      isSaved = true;
    });
    // Goes back to the settings of the render that change was called from, since the page would
    // otherwise show a list that was not saved.
    if (!isSaved) setStored(stored);
  }

  function openContactSelector(): void {
    // The selector starts from the current numbers and its answer replaces the whole list, so it
    // must return those who stay as well as those who are new.
    navigationEmit({
      type: "navigate",
      routeName: "blockUponSsContactSelector",
      params: { selectedNumbers: numbers, callBack: (chosen) => void change(chosen) },
    });
  }

  const add = translateText("ADD");
  return (
    <SettingPage
      title="BLOCK_UPON_SCREENSHOT"
      icon="ScreenShotBlock"
      lead="SCREENSHOTS_NOT_ENFORCED"
      action={numbers.length > 0 && <TextButton onClick={openContactSelector}>{add}</TextButton>}
    >
      {numbers.length > 0 && (
        <>
          <SearchBarComponent
            placeholder={translateText("SEARCH_CONTACTS")}
            onChangeText={setSearch}
          />
          {shown.length === 0 && !isLoading && (
            <EmptyState icon="Contacts" text={translateText("NO_CONTACTS_FOUND")} />
          )}
          {shown.map((user) => (
            <PersonWithButton
              key={user.userNumber}
              user={user}
              name={user.userName}
              aria-label={translateText("REMOVE_NAMED", user.userName)}
              onClick={() => void change(numbers.filter((number) => number !== user.userNumber))}
            >
              {translateText("REMOVE")}
            </PersonWithButton>
          ))}
        </>
      )}
      {stored && numbers.length === 0 && (
        <>
          <Explanation of={INTRODUCTION} />
          <AppButton className={styles.add} iconName="plus" onClick={openContactSelector}>
            {add}
          </AppButton>
        </>
      )}
    </SettingPage>
  );
}
