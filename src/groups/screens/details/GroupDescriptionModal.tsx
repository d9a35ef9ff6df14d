import { useState } from "react";
import { trim } from "@/core/helpers/text";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import styles from "../create/create.module.css";
import { DescriptionField } from "../create/NamePage";

declare module "@/core/modals" {
  interface ModalProps {
    GroupDescriptionModal: { onDescriptionUpdate(text: string): void; closeCallBack(): void };
  }
}

export function GroupDescriptionModal({
  onDescriptionUpdate,
  closeCallBack,
}: PropsOfModal<"GroupDescriptionModal">) {
  const [text, setText] = useState("");
  return (
    <Screen>
      <SettingHeaderComponent title={translateText("GROUP_DESCRIPTION")} onBack={closeCallBack}>
        <TextButton disabled={!trim(text)} onClick={() => onDescriptionUpdate(text)}>
          {translateText("SAVE")}
        </TextButton>
      </SettingHeaderComponent>
      <ScrollArea className={styles.names}>
        <DescriptionField autoFocus text={text} onChange={setText} />
      </ScrollArea>
    </Screen>
  );
}
