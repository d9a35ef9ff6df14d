/*
 * Proves an account by its security questions, shown one to a page. The answers gather in one
 * array, in the order of the questions, and are sent together after the last page. A `Proof` that
 * is won goes to `callback`; a refusal leads back to the first question with the answers still
 * filled in. The same component serves as a modal and, through a thin wrapper, as a screen.
 */
import { useState } from "react";
import { trim } from "@/core/helpers/text";
import { translateText } from "@/core/texts";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useBackHandler } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import styles from "../../login/login.module.css";
import { useFocusedField } from "../../login/pages/AccountPages";
import { EntryPage } from "../../login/pages/EntryPage";
import { CommonTextInput } from "../../widgets/CommonTextInput";
import { QuestionPicture } from "../../widgets/QuestionPicture";
import recoveryStyles from "../recovery.module.css";
import { type Proof, proveByAnswers, type Verdict } from "./prove";
import { useProof } from "./useProof";

interface QuestionsProps {
  securityQuestions: string[];
  /** The account that the questions belong to. */
  number: string;
  callback(proof: Proof): void;
}

declare module "@/core/modals" {
  interface ModalProps {
    SecurityQuestionModal: QuestionsProps;
  }
}

declare module "@/core/navigation" {
  interface RouteParams {
    forgetSecurityQuestions: QuestionsProps;
  }
}

const LONGEST_ANSWER = 150;

/**
 * A component of its own inside the keyed page, so that `useFocusedField` starts afresh when the
 * question changes.
 */
function AnswerField(props: { value: string; isBusy: boolean; onChange: (text: string) => void }) {
  return (
    <div ref={useFocusedField()} className={styles.entry}>
      <CommonTextInput
        placeHolder="ANSWER_FOR_QUESTION"
        value={props.value}
        maxLength={LONGEST_ANSWER}
        editable={!props.isBusy}
        callback={props.onChange}
      />
    </div>
  );
}

/** Asks the account's questions one after another, and has the server judge the answers together. */
export function SecurityQuestions({ securityQuestions, number, callback }: QuestionsProps) {
  const { isBusy, submit, leave } = useProof(callback);
  // One slot for each question, filled from the start, because `answers.with` throws a RangeError
  // for an index outside the array.
  const [answers, setAnswers] = useState<string[]>(() => securityQuestions.map(() => ""));
  const [page, setPage] = useState(0);
  const answer = answers[page] ?? "";
  // Going back leaves the whole proof, even from a later question; it doesn't turn back one page.
  useBackHandler(() => {
    leave?.();
    return true;
  });

  async function judge(): Promise<Verdict> {
    // Pairs by position, so `answers` has to keep the order of `securityQuestions`.
    const pairs = securityQuestions.map((question, at) => ({
      question,
      answer: answers[at] ?? "",
    }));
    const verdict = await proveByAnswers(number, pairs);
    // Any of them may be the wrong one.
    if (verdict.kind === "refused") setPage(0);
    // The verdict goes on to `submit` in every case; turning back the page doesn't replace it.
    return verdict;
  }
  // With three questions, pages 0 and 1 move on and page 2, the last, submits.
  const goOn = () => (page < securityQuestions.length - 1 ? setPage(page + 1) : void submit(judge));

  // The key changes with the page, so React mounts a new `EntryPage` for the next question instead
  // of reusing the old field. The answers outlive this, as their state sits above it.
  return (
    <Screen>
      <SettingHeaderComponent hideBorder onBack={leave} />
      <EntryPage key={page} isComplete={trim(answer) !== ""} isBusy={isBusy} onContinue={goOn}>
        <QuestionPicture icon="Question-01" />
        <h1>{translateText("SECURITY_QUESTIONS")}</h1>
        <p className={recoveryStyles.question}>{securityQuestions[page]}</p>
        <AnswerField
          value={answer}
          isBusy={isBusy}
          onChange={(text) => setAnswers(answers.with(page, text))}
        />
      </EntryPage>
    </Screen>
  );
}

export function SecurityQuestionsScreen({ params }: ScreenProps<"forgetSecurityQuestions">) {
  return <SecurityQuestions {...params} />;
}
