/*
 * Presents the app in a row of slides, with the ways to a new account or a login below them. One
 * page number drives the pager and the dots, and either can change it. Only the slide on the
 * current page is mounted, so a single timer moves the emphasis through its lines.
 */
import { useEffect, useState } from "react";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { type TextKey, translateText } from "@/core/texts";
import { addScreenLogToServer } from "@/services/server/activity";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { PageDots, Pager } from "@/ui/kit/frame/Pager";
import { Screen } from "@/ui/kit/frame/Screen";
import { Logo } from "@/ui/kit/marks/Brand";
import { Scene } from "@/ui/kit/marks/Scene";
import type { SceneName } from "@/ui/kit/marks/scenes";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { begin } from "../login/begin";
import styles from "./slider.module.css";

declare module "@/core/navigation" {
  interface RouteParams {
    /**
     * The button also shows without this flag while accounts are being switched, so false doesn't
     * hide it then.
     */
    YarvoOnboard: { showBackButton?: boolean } | undefined;
  }
}

/**
 * How long a line stands out before the next one does. A slide with two lines is back at its first
 * after 6000 ms.
 */
const EMPHASIS_MOVES_EVERY_MS = 3000;

/**
 * `image` is the slide's React key and each line the key of its paragraph, so an image must not
 * occur twice in the list, nor a line twice in one slide.
 */
interface Slide {
  image: SceneName;
  lines: readonly TextKey[];
}

/**
 * The order here is the order of the pages, and the number of dots follows the length.
 */
const SLIDES: readonly Slide[] = [
  { image: "quon", lines: ["REGISTER_SCREEN_1_A", "REGISTER_SCREEN_1_B"] },
  { image: "encrypted", lines: ["REGISTER_SCREEN_2_A", "REGISTER_SCREEN_2_B"] },
  { image: "disappearing", lines: ["REGISTER_SCREEN_3_B"] },
  { image: "decoy", lines: ["REGISTER_SCREEN_3_C", "REGISTER_SCREEN_4_A"] },
  { image: "calls", lines: ["REGISTER_SCREEN_6_A", "REGISTER_SCREEN_6_B"] },
  { image: "erasing", lines: ["REGISTER_SCREEN_5_A"] },
];

/** One line at a time stands out, from the first on. */
function LandingScreenSliderItem({ image, lines }: Slide) {
  const [turns, setTurns] = useState(0);
  useEffect(() => {
    // Counts from the previous value, because the effect runs once and its closure would keep
    // seeing the first `turns`.
    const timer = setInterval(() => setTurns((count) => count + 1), EMPHASIS_MOVES_EVERY_MS);
    // Leaving a slide unmounts it, which must stop its timer. Coming back starts again at the
    // first line.
    return () => clearInterval(timer);
  }, []);
  return (
    <div className={styles.slide}>
      <Scene name={image} />
      <div className={styles.lines}>
        {lines.map((line, index) => (
          <p key={line} data-stressed={index === turns % lines.length}>
            {translateText(line)}
          </p>
        ))}
      </div>
    </div>
  );
}

/** Introduces Yarvo on the way to an account. */
export function LandingScreenSlider({ params }: ScreenProps<"YarvoOnboard">) {
  // Counted from 0, as an index into `SLIDES`.
  const [page, setPage] = useState(0);
  // `void` keeps the call's result from React, which would take a returned value for a cleanup
  // function. The empty list makes it one log entry per mount, not one per slide.
  useEffect(() => void addScreenLogToServer("ONBOARD_SCREEN"), []);
  return (
    <Screen className={styles.page}>
      <div className={styles.top}>
        {(globalState.isSwitchingAccount || params?.showBackButton) && (
          <IconButton
            name="Back-01"
            size={26}
            label={translateText("BACK")}
            onClick={() => navigationEmit({ type: "goback" })}
          />
        )}
      </div>
      <header className={styles.brand}>
        <Logo size={56} />
        <h1>{translateText("SECURE_MESSENGER")}</h1>
      </header>
      <Pager page={page} onPageChange={setPage} className={styles.slides}>
        {SLIDES.map((slide, index) => (
          <div key={slide.image} className={styles.place}>
            {index === page && <LandingScreenSliderItem {...slide} />}
          </div>
        ))}
      </Pager>
      <PageDots count={SLIDES.length} page={page} onPageChange={setPage} />
      <div className={styles.ways}>
        <AppButton onClick={() => begin(Screens.registerNumberScreen)}>
          {translateText("CREATE_ACCOUNT_NOW")}
        </AppButton>
        <small>{translateText("IN_TWO_EASY_STEPS")}</small>
        <p>
          {translateText("ALREADY_A_MEMBER_LOGIN")}{" "}
          <TextButton onClick={() => begin(Screens.loginNumberScreen)}>
            {translateText("LOGIN")}
          </TextButton>
        </p>
      </div>
    </Screen>
  );
}
