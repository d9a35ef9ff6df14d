/*
 * Lets the user rename a contact and hands the outcome to the opener through `callback`. The
 * header button, the name field and the guard against unsaved changes all lead to the same `save`,
 * which checks the name, then the connection, and only then asks the server. A refusal at any of
 * these steps leaves the dialog open with the typed text.
 */
import { useState } from "react";
import { trim } from "@/core/helpers/text";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { yarvoUserNameValidation } from "@/services/checks/names";
import { renameContact } from "@/services/contacts/saveContact";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { NumberBoxes } from "@/ui/kit/fields/NumberBoxes";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { showAlertIfOffline } from "@/ui/kit/offline";
import { useFilled } from "@/ui/shell/navigation/useUnsaved";
import form from "../number/form.module.css";
import { NameField } from "../number/NameField";

/** Stays open, with the name as typed, until the server has taken it. */
export function UserDetailModal({ otherUser, callback }: PropsOfModal<"UserDetailModal">) {
  const [name, setName] = useState(otherUser.userName);
  const [error, setError] = useState<string>();
  const [isSaving, setSaving] = useState(false);
  // Checks, saving and the comparison with the old name all use this form, while the field keeps
  // the text exactly as typed.
  const trimmed = trim(name);

  async function save(): Promise<void> {
    // The field's submit reaches this without passing the button, so the empty name is refused
    // here as well. While a save runs, the button is only marked busy and still takes clicks.
    if (!trimmed || isSaving) return;
    // A truthy result means that the name was refused.
    if (yarvoUserNameValidation(trimmed)) {
      return setError(translateText("IS_NOT_A_VALID_CONTACT_NAME", trimmed));
    }
    if (await showAlertIfOffline()) return;
    setSaving(true);
    const outcome = await renameContact(otherUser.userNumber, trimmed);
    // `isSaving` stays set on success, because the callback is expected to close the dialog.
    if (outcome.status === "OK") return callback({ status: "USER_UPDATE", data: outcome.data });
    setSaving(false);
    setError(outcome.data);
  }

  // Leaving counts as an `ERROR` without data, which tells the opener that nothing was renamed.
  const leave = () => callback({ status: "ERROR", data: null });
  useFilled("UserDetailModal", {
    isChanged: trimmed !== otherUser.userName,
    asks: trimmed !== "" && !isSaving,
    save: () => void save(),
    leave,
  });

  return (
    <Screen>
      <SettingHeaderComponent title={translateText("USER_DETAIL")} showText onBack={leave}>
        <TextButton disabled={!trimmed} aria-busy={isSaving} onClick={save}>
          {isSaving ? <ActivityIndicator /> : translateText("SAVE")}
        </TextButton>
      </SettingHeaderComponent>
      <ScrollArea>
        <div className={form.form}>
          <h2 className={form.heading}>{translateText("THEIR_QUON")}</h2>
          <NumberBoxes className={form.number} value={otherUser.userNumber} readOnly />
          <NameField
            autoFocus
            value={name}
            error={error}
            readOnly={isSaving}
            onChangeText={(text) => {
              setName(text);
              // The message belonged to the previous text, so it goes with the first change.
              setError(undefined);
            }}
            onSubmitEditing={save}
          />
          <p className={form.hint}>{translateText("YOU_CAN_EDIT_NAME_TEXT")}</p>
        </div>
      </ScrollArea>
    </Screen>
  );
}
