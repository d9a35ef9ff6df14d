/*
 * Draws a button for each answer and hands the pressed one to `give`. The choice sits in state
 * until the attempt has ended, which puts the loader on its button and locks the whole row.
 */
import { useState } from "react";
import { type TextKey, translateText } from "@/core/texts";
import { attempt } from "@/ui/kit/attempt";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { takingAway } from "@/ui/kit/gestures/doubleTap";

export interface Answer {
  /**
   * Also the React key of its button, so two answers in one row need different texts.
   */
  text: TextKey;
  isMain?: boolean;
}

interface AnswerButtonsProps<Choice extends Answer> {
  answers: readonly Choice[];
  give(choice: Choice): Promise<unknown>;
}

/** Side by side. While one is being given, none can be pressed. */
export function AnswerButtons<Choice extends Answer>(props: AnswerButtonsProps<Choice>) {
  const { answers, give } = props;
  const [given, setGiven] = useState<Choice | null>(null);

  async function answer(choice: Choice): Promise<void> {
    setGiven(choice);
    await attempt("Answering for a group", () => give(choice));
    setGiven(null);
  }

  return answers.map((choice) => (
    <AppButton
      key={choice.text}
      variant={choice.isMain ? "main" : "soft"}
      compact
      showLoader={given === choice}
      disabled={given !== null}
      onClick={takingAway(() => answer(choice))}
    >
      {translateText(choice.text)}
    </AppButton>
  ));
}
