import { useState } from "react";
import { apiService } from "@/api";
import { trim } from "@/core/helpers/text";
import type { PropsOfModal } from "@/core/modals";
import { type TextKey, translateText } from "@/core/texts";
import { explainFailure } from "@/services/contacts/failures";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { FieldError, TextField } from "@/ui/kit/fields/TextField";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { useBackHandler } from "@/ui/shell/navigation/place";
import { useFilled } from "@/ui/shell/navigation/useUnsaved";
import { REPORT_REASONS, type Reason } from "./reasons";
import styles from "./report.module.css";

declare module "@/core/modals" {
  interface ModalProps {
    ReportUser: {
      /** The reported person, or the group's creator, whom a visitor doesn't know. */
      userNumber: string;
      reportModule: "user" | "message" | "group";
      /** The user number, or the id of the chat. */
      reportIdentifier: string;
      groupName?: string;
      /** Says what the opener does once the report is made, where that can't be undone. */
      warning?: TextKey;
      /** Closes the dialog. Blocking whoever was reported is up to the opener. */
      callback(answer: "CLOSE_NOW" | "REPORTED"): void;
    };
  }
}

const LONGEST_COMMENT = 300;

function ReasonList(props: {
  reasons: readonly Reason[];
  chosen?: Reason;
  disabled: boolean;
  onChoose: (reason: Reason) => void;
}) {
  return (
    <Block>
      {props.reasons.map((reason) => (
        <SettingListItem
          key={reason.text}
          text={translateText(reason.text)}
          aria-pressed={reason === props.chosen}
          showAdded={reason === props.chosen}
          DontShowArrow
          disabled={props.disabled}
          onClick={() => props.onChoose(reason)}
        />
      ))}
    </Block>
  );
}

/** Stays open, with all that was chosen and typed, until the server has the report. */
export function ReportUser(props: PropsOfModal<"ReportUser">) {
  const { userNumber, reportModule, reportIdentifier, groupName, warning, callback } = props;
  const [chosen, setChosen] = useState<Reason>();
  const [comments, setComments] = useState("");
  const [isSending, setSending] = useState(false);
  const [error, setError] = useState<string>();
  const goBack = useFilled("ReportUser", {
    isChanged: chosen !== undefined,
    asks: trim(comments) !== "" && !isSending,
    leave: () => callback("CLOSE_NOW"),
  });
  // Nobody leaves while the report is sent: the opener still has to act on it, by a block, for one.
  useBackHandler(() => isSending);
  const isComplete = chosen && !(chosen.needsWords && !trim(comments));

  async function send(): Promise<void> {
    if (!chosen || !isComplete || isSending) return;
    setSending(true);
    setError(undefined);
    try {
      await apiService.reportContent({
        ...(reportModule === "group"
          ? { identifier: groupName ?? "", groupId: reportIdentifier }
          : { identifier: reportIdentifier }),
        quon: userNumber,
        mediaUrl: "",
        content: "",
        module: reportModule,
        // What was written for another reason waits there, should the person return to it.
        comments: chosen.needsWords ? trim(comments) : "",
        contentTitle: translateText(chosen.text),
      });
    } catch (failure) {
      setError(explainFailure("Sending a report", failure));
      return setSending(false);
    }
    callback("REPORTED");
  }

  return (
    <Screen>
      <SettingHeaderComponent
        title={translateText("REPORT")}
        showText
        onBack={isSending ? undefined : goBack}
      />
      <ScrollArea className={styles.page}>
        <ReasonList
          reasons={REPORT_REASONS[reportModule]}
          chosen={chosen}
          disabled={isSending}
          onChoose={setChosen}
        />
        {chosen?.needsWords && (
          <TextField
            key={chosen.text}
            autoFocus
            label={translateText("ENTER_REASON_HERE")}
            className={styles.comment}
            maxLength={LONGEST_COMMENT}
            value={comments}
            readOnly={isSending}
            onChangeText={setComments}
            onSubmitEditing={send}
          />
        )}
        <div className={styles.sending}>
          {error && <FieldError>{error}</FieldError>}
          {warning && <p>{translateText(warning)}</p>}
          <AppButton disabled={!isComplete} showLoader={isSending} onClick={send}>
            {translateText("REPORT_NOW")}
          </AppButton>
          <p>
            {translateText(
              reportModule === "group" ? "REPORT_GROUP_INFORMATION" : "REPORT_FURTHER_INFORMATION",
            )}
          </p>
        </div>
      </ScrollArea>
    </Screen>
  );
}
