/*
 * Lets the user write a group's description, starting from an empty field, and hands the text to
 * whoever opened the modal. The button and `useFilled` share one `save`, which closes the modal
 * only after the update has succeeded. `isSaving` links the steps: it swaps the button for a
 * spinner and turns off the question on leaving.
 */
import { useState } from "react";
import { alertFailure } from "@/api/tellFailure";
import { trim } from "@/core/helpers/text";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { useStillHere } from "@/ui/shell/navigation/useStillHere";
import { useFilled } from "@/ui/shell/navigation/useUnsaved";
import styles from "../create/create.module.css";
import { DescriptionField } from "../create/NamePage";

declare module "@/core/modals" {
  interface ModalProps {
    GroupDescriptionModal: {
      onDescriptionUpdate(text: string): Promise<void>;
      closeCallBack(): void;
    };
  }
}

export function GroupDescriptionModal({
  onDescriptionUpdate,
  closeCallBack,
}: PropsOfModal<"GroupDescriptionModal">) {
  const [text, setText] = useState("");
  const [isSaving, setSaving] = useState(false);
  const isStillHere = useStillHere();

  async function save(): Promise<void> {
    // Set before the wait, so the button is gone while the text is on its way and can't send it
    // twice.
    setSaving(true);
    try {
      await onDescriptionUpdate(text);
      // The wait may outlast the modal, and `closeCallBack` closes by name, so it is called only
      // while this screen is still there.
      if (isStillHere()) closeCallBack();
    } catch (error) {
      alertFailure("Describing a group", error);
      // Reset only on failure, which brings the button back with the written text still in the
      // field for another try.
      setSaving(false);
    }
  }

  const goBack = useFilled("GroupDescriptionModal", {
    isChanged: trim(text) !== "",
    asks: !isSaving,
    save: () => void save(),
    leave: closeCallBack,
  });

  return (
    <Screen>
      <SettingHeaderComponent title={translateText("GROUP_DESCRIPTION")} onBack={goBack}>
        {isSaving ? (
          <ActivityIndicator />
        ) : (
          <TextButton disabled={!trim(text)} onClick={save}>
            {translateText("SAVE")}
          </TextButton>
        )}
      </SettingHeaderComponent>
      <ScrollArea className={styles.names}>
        <DescriptionField autoFocus text={text} onChange={setText} />
      </ScrollArea>
    </Screen>
  );
}
