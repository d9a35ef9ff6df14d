/*
 * Lets a group's name and description be changed on the same page that a new group uses. The props
 * hold the words as they were and the state those being typed; the difference between them enables
 * the button, decides what is sent and tells useFilled whether something would be lost. Save
 * checks, sends and then closes the modal if it is still open.
 */
import { useState } from "react";
import { alertFailure } from "@/api/tellFailure";
import { alertService } from "@/core/alerts";
import { trim } from "@/core/helpers/text";
import { emitModalData, type PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { groupActions } from "@/groups/actions";
import { yarvoUserNameValidation } from "@/services/checks/names";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { useStillHere } from "@/ui/shell/navigation/useStillHere";
import { useFilled } from "@/ui/shell/navigation/useUnsaved";
import { type GroupWords, NamePage } from "../create/NamePage";

declare module "@/core/modals" {
  // Merged into the app's own list of modals; PropsOfModal below takes its type from this entry.
  interface ModalProps {
    EditGroupProfileModal: GroupWords & { groupId: string };
  }
}

const close = () => emitModalData("EditGroupProfileModal", false);

export function EditGroupProfileModal({
  groupId,
  name,
  description,
}: PropsOfModal<"EditGroupProfileModal">) {
  // The props only give the start: if they change later, the typed words stay, while isChanged
  // compares with the new ones.
  const [words, setWords] = useState<GroupWords>({ name, description });
  const [isSaving, setSaving] = useState(false);
  const isStillHere = useStillHere();
  const isChanged = words.name !== name || words.description !== description;

  async function save(): Promise<void> {
    // Spaces alone count as no name.
    if (!trim(words.name)) return alertService.show(translateText("PLEASE_ENTER_GROUP_NAME"));
    // An untouched name isn't checked again, so a description can be saved even if the old name
    // wouldn't pass now.
    if (words.name !== name && yarvoUserNameValidation(words.name)) {
      return alertService.show(translateText("IS_NOT_A_VALID_GROUP_NAME", words.name));
    }
    setSaving(true);
    try {
      // Another admin may have changed the rest meanwhile.
      await groupActions.setProfile(groupId, {
        ...(words.name !== name && { name: words.name }),
        ...(words.description !== description && { description: words.description }),
      });
      if (isStillHere()) close();
    } catch (error) {
      alertFailure("Renaming a group", error);
      // The typed words are kept, so saving can be tried again.
      setSaving(false);
    }
  }

  // While a save is under way nothing is asked, since the words are already being sent.
  useFilled("EditGroupProfileModal", {
    isChanged,
    asks: !isSaving,
    save: () => void save(),
    leave: close,
  });

  return (
    <Screen>
      <SettingHeaderComponent title={translateText("EDIT")} showText onBack={close}>
        {isSaving ? (
          <ActivityIndicator />
        ) : (
          <TextButton disabled={!isChanged} onClick={save}>
            {translateText("SAVE")}
          </TextButton>
        )}
      </SettingHeaderComponent>
      <NamePage {...words} onChange={setWords} />
    </Screen>
  );
}
