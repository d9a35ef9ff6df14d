/*
 * Shows the list of security questions from globalState and reports the place of the one pressed.
 * It doesn't close itself upon a choice; that is left to whoever opened it.
 */
import { globalState } from "@/core/globalState";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Icon } from "@/ui/kit/icons/Icon";
import { Block } from "@/ui/kit/rows/SettingListItem";
import { useBackHandler, useLeave } from "@/ui/shell/navigation/place";
import styles from "./questions.module.css";

declare module "@/core/modals" {
  interface ModalProps {
    QuestionsModal: {
      /** The places of the questions that are taken. */
      disableQuestions: number[];
      /** Gets the place of the chosen question in the list. */
      callBack(index: number): void;
    };
  }
}

export function QuestionsModal({ disableQuestions, callBack }: PropsOfModal<"QuestionsModal">) {
  const leave = useLeave();
  // Going back leaves without calling callBack, so the opener gets no choice. True marks the press
  // as dealt with, so that nothing beneath acts on it too.
  useBackHandler(() => {
    leave?.();
    return true;
  });
  return (
    <Screen>
      <SettingHeaderComponent title={translateText("QUESTIONS")} onBack={leave} />
      <ScrollArea className={styles.list}>
        <Block>
          {globalState.securityQuestions.map((question, index) => {
            // SecurityQuestions passes the places from all its pages, so the question already
            // chosen on the current page is disabled as well.
            const isTaken = disableQuestions.includes(index);
            return (
              <button
                key={question}
                type="button"
                disabled={isTaken}
                className={styles.row}
                onClick={() => callBack(index)}
              >
                <span className="grow">{question}</span>
                {isTaken ? (
                  <Icon name="checkmark-circle" label={translateText("QUESTION_TAKEN")} />
                ) : (
                  <Icon name="circle" />
                )}
              </button>
            );
          })}
        </Block>
      </ScrollArea>
    </Screen>
  );
}
