import { plainAlerts } from "@/core/alerts";
import { emitModalData } from "@/core/modals";
import { navigationEmit, Screens } from "@/core/navigation";
import { withMainSpinner } from "@/services/device/spinner";
import { fetchQuestions, type Proof } from "./prove";

type OnProven = (proof: Proof) => void;

/** How the pages are opened on which a person proves the account `number`. */
export interface ProofPages {
  askQuestions(number: string, callback: OnProven): Promise<void>;
  askPhrase(number: string, phraseHint: string, callback: OnProven): void;
}

async function withQuestions(number: string, open: (questions: string[]) => void): Promise<void> {
  const questions = await withMainSpinner(() => fetchQuestions(number));
  if ("text" in questions) plainAlerts.show(questions.text);
  else open(questions);
}

/** Unlike a modal, a screen is still there after somebody has looked up an answer elsewhere. */
export const onScreens: ProofPages = {
  askQuestions: (number, callback) =>
    withQuestions(number, (securityQuestions) =>
      navigationEmit({
        type: "navigate",
        routeName: Screens.forgetSecurityQuestions,
        params: { securityQuestions, number, callback },
      }),
    ),
  askPhrase: (number, phraseHint, callback) =>
    navigationEmit({
      type: "navigate",
      routeName: Screens.privatePhrase,
      params: { isForVerification: true, number, phraseHint, callback },
    }),
};

/**
 * Over the lock. Leaving the app closes these pages, as somebody who finds the phone may not read
 * on.
 */
export const inModals: ProofPages = {
  askQuestions: (number, callback) =>
    withQuestions(number, (securityQuestions) =>
      emitModalData("SecurityQuestionModal", true, { securityQuestions, number, callback }),
    ),
  askPhrase: (number, phraseHint, callback) =>
    emitModalData("PrivatePhraseModal", true, { number, phraseHint, callback }),
};
