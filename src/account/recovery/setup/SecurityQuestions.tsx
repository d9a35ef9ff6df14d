/*
 * Lets the signed-in person choose three questions and answer each on its own page, behind the
 * PIN. All pages share one array of slots, and the page number says which slot is shown and
 * changed. Nothing is sent until the last page, where saveQuestions gets all three at once.
 * useSetUp handles saving, leaving and the warning about unsaved answers.
 */
import { useState } from "react";
import { apiService } from "@/api";
import { alertFailure } from "@/api/tellFailure";
import { globalState } from "@/core/globalState";
import { trim } from "@/core/helpers/text";
import { askModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { withMainSpinner } from "@/services/device/spinner";
import { classNames } from "@/ui/kit/classNames";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { ProgressBar } from "@/ui/kit/marks/Progress";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import styles from "../../login/login.module.css";
import { EntryPage } from "../../login/pages/EntryPage";
import { BehindPin } from "../../ownerHere/BehindPin";
import { CommonTextInput } from "../../widgets/CommonTextInput";
import recoveryStyles from "../recovery.module.css";
import { type ChosenAnswer, saveQuestions } from "./saveMeans";
import setUpStyles from "./setup.module.css";
import { useSetUp } from "./useSetUp";

const LONGEST_ANSWER = 150;
const PAGES = 3;

/**
 * The index is a place in globalState.securityQuestions and is undefined until one is chosen.
 * Since 0 is a valid place, test it against undefined and not for truthiness.
 */
interface Slot {
  index?: number;
  answer: string;
}

/** The list is fetched at the start, when there may have been no network. */
async function fetchList(): Promise<boolean> {
  // The result says only whether there is anything to choose from. The questions themselves are
  // read from globalState, here and in the modal.
  try {
    return (await withMainSpinner(apiService.loadSecurityQuestions)).length > 0;
  } catch (error) {
    alertFailure("Fetching the questions", error);
    return false;
  }
}

/**
 * An answer of nothing but blanks doesn't count. The type guard lets saveAll use the index without
 * another check.
 */
const isComplete = (slot: Slot): slot is ChosenAnswer =>
  slot.index !== undefined && trim(slot.answer) !== "";

/** Three questions of the person's choice, each with its answer on a page of its own. */
function QuestionsSetUp() {
  // fill puts the same object in all three places, so a slot must be replaced, as change does, and
  // never written to.
  const [slots, setSlots] = useState<Slot[]>(() => Array(PAGES).fill({ answer: "" }));
  const [page, setPage] = useState(0);
  const { isBusy, save, goBack } = useSetUp({
    isChanged: slots.some(({ answer }) => answer !== ""),
    // From page 2 this goes to page 1 and returns true. On page 0 it returns false, and useSetUp
    // then leaves the whole page, asking first if an answer was typed.
    goBackWithin() {
      if (page > 0) setPage(page - 1);
      return page > 0;
    },
  });
  const slot = slots[page] ?? { answer: "" };
  const question = slot.index === undefined ? undefined : globalState.securityQuestions[slot.index];
  const change = (fields: Partial<Slot>) =>
    setSlots((before) => before.with(page, { ...slot, ...fields }));

  async function choose(): Promise<void> {
    if (globalState.securityQuestions.length === 0 && !(await fetchList())) return;
    // An empty array adds nothing to the result, so slots without a question drop out: indexes 4,
    // undefined and 0 give [4, 0].
    const disableQuestions = slots.flatMap(({ index }) => index ?? []);
    const index = await askModal("QuestionsModal", "callBack", { disableQuestions });
    // Undefined means that the list was closed without a choice, and the slot stays as it was.
    if (index !== undefined) change({ index });
  }

  const saveAll = () => {
    const chosen = slots.filter(isComplete);
    // Blanks are trimmed only on sending. Trimming in the field would swallow the space between
    // two words as it is typed.
    return saveQuestions(chosen.map(({ index, answer }) => ({ index, answer: trim(answer) })));
  };
  // Pages 0 and 1 only move on; page 2 saves.
  const goOn = () => (page < PAGES - 1 ? setPage(page + 1) : void save(saveAll));

  return (
    <Screen>
      <SettingHeaderComponent hideBorder onBack={goBack}>
        <span className={setUpStyles.counter}>
          <b>0{page + 1}</b>/0{PAGES}
        </span>
      </SettingHeaderComponent>
      <ProgressBar
        label={translateText("PAGE_OF_PAGES", page + 1, PAGES)}
        total={PAGES}
        completed={page + 1}
      />
      <EntryPage key={page} isComplete={isComplete(slot)} isBusy={isBusy} onContinue={goOn}>
        <h1>{translateText("SECURITY_QUESTIONS")}</h1>
        <p className={styles.explanation}>{translateText("SELECT_THREE_QUESTIONS")}</p>
        <Block className={classNames(recoveryStyles.options, setUpStyles.choice)}>
          <SettingListItem
            text={question ?? translateText("SELECT_YOUR_QUESTION")}
            onClick={() => void choose()}
          />
        </Block>
        <CommonTextInput
          className={setUpStyles.field}
          placeHolder="ANSWER_FOR_QUESTION"
          value={slot.answer}
          maxLength={LONGEST_ANSWER}
          editable={question !== undefined && !isBusy}
          onClick={() => question === undefined && void choose()}
          callback={(answer) => change({ answer })}
        />
      </EntryPage>
    </Screen>
  );
}

export function SecurityQuestions() {
  return (
    <BehindPin>
      <QuestionsSetUp />
    </BehindPin>
  );
}
