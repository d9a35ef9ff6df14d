/*
 * Leads through the main features slide by slide and reports the visit to the server when it
 * opens. The page number is shared by the pager and the dots, so moving one moves the other. It
 * also decides, together with whether this is a first run, if the header offers a button and what
 * that button says. Each slide is drawn by PictorialSlide from an entry of SLIDES.
 */
import { useEffect, useState } from "react";
import { globalState } from "@/core/globalState";
import { type TextKey, translateText } from "@/core/texts";
import { addScreenLogToServer } from "@/services/server/activity";
import { PaginationComponent } from "@/ui/home/tours/PaginationComponent";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Pager } from "@/ui/kit/frame/Pager";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { TradeMarkComponent, TradeMarkedQuon } from "@/ui/kit/marks/Brand";
import type { SceneName } from "@/ui/kit/marks/scenes";
import { Sentence } from "@/ui/kit/Sentence";
import styles from "./help.module.css";
import { leaveGuide } from "./leaveGuide";
import { PictorialSlide } from "./PictorialSlide";

interface Slide {
  image: SceneName;
  heading: TextKey;
  /**
   * Either true or left out. It concerns the heading alone, which is then drawn by TradeMarkedQuon
   * instead of as plain text.
   */
  isTradeMark?: true;
  /** Some texts have a place for the trade mark. */
  text: TextKey;
}

/**
 * The tour follows this order, and whatever stands last is where Finish appears. Headings must be
 * unique, because they identify the slides to React.
 */
const SLIDES: readonly Slide[] = [
  {
    image: "quon",
    heading: "YOUR_GLOBAL_YARVO_NUMBER",
    isTradeMark: true,
    text: "ALLOWS_YOU_TO_TEXT_AND_CALL",
  },
  {
    image: "addFriend",
    heading: "HOW_TO_ADD_FRIENDS",
    text: "CONNECT_WITH_YOUR_FRIENDS",
  },
  { image: "calls", heading: "TEXT_AUDIO_VIDEO_CALLING", text: "TAP_ON_THE_ICONS" },
  {
    image: "erasing",
    heading: "DELETING_MESSAGES_FROM_EVERYWHERE",
    isTradeMark: true,
    text: "PRESS_AND_HOLD_ANY_MESSAGES",
  },
  {
    image: "disappearing",
    heading: "DISAPPEARING_MESSAGES",
    isTradeMark: true,
    text: "TAP_HERE_TO_SEND",
  },
  {
    image: "pin",
    heading: "4_DIGIT_PIN_SECURITY",
    isTradeMark: true,
    text: "AS_AN_EXTRA_LAYER_OF_PRIVACY",
  },
  { image: "recovery", heading: "ACCOUNT_RECOVERY", text: "COMPLETELY_OPTIONAL" },
  { image: "accounts", heading: "ADD_MULTIPLE_YARVO_NUMBERS", text: "YOU_CAN_GET_ADDITIONAL" },
  { image: "access", heading: "MANAGE_PRIVACY_&_ACCESS", text: "FROM_THE_SETTINGS" },
  { image: "noTrace", heading: "DATA_NOT_COLLECTED", text: "DATA_NOT_STORED_INFO" },
];

/** A tour of the main features, in pictures. */
export function QuickGuide() {
  const [page, setPage] = useState(0);
  // Read once and kept for the whole tour: if the global flag changes meanwhile, the Skip button
  // doesn't vanish halfway through.
  const [isFirstRun] = useState(() => globalState.isFromStart);
  // `void` drops the promise, because an effect may return only a cleanup function or nothing. The
  // empty list keeps the report from being repeated at each turn of a page.
  useEffect(() => void addScreenLogToServer("GUIDE_SCREEN"), []);
  // Pages count from 0, so with ten slides the last is page 9.
  const isLast = page === SLIDES.length - 1;

  // On a first run the header says Skip on pages 0 to 8 and Finish on 9. Later visits have no
  // button until page 9, though the back button leaves from every page. The trade mark is handed
  // to each text as a part, for those texts that have a place for it.
  return (
    <Screen>
      <SettingHeaderComponent title={translateText("GUIDE_TO_YARVO")} onBack={leaveGuide}>
        {(isFirstRun || isLast) && (
          <TextButton onClick={leaveGuide}>{translateText(isLast ? "FINISH" : "SKIP")}</TextButton>
        )}
      </SettingHeaderComponent>
      <Pager page={page} onPageChange={setPage} className={styles.pages}>
        {SLIDES.map(({ image, heading, isTradeMark, text }) => (
          <PictorialSlide
            key={heading}
            image={image}
            heading={
              isTradeMark ? (
                <TradeMarkedQuon text={translateText(heading)} />
              ) : (
                translateText(heading)
              )
            }
            text={<Sentence text={text} parts={[<TradeMarkComponent key="mark" />]} />}
          />
        ))}
      </Pager>
      <div className={styles.dots}>
        <PaginationComponent index={page} total={SLIDES.length} scrollTo={setPage} />
      </div>
    </Screen>
  );
}
