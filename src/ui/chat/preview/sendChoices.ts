/** View once, the timer and allow-download push each other about. */

export type Quality = "COMPRESSED" | "ORIGINAL";

export interface SendChoices {
  viewOnce: boolean;
  /** Seconds. While view once is on it only waits: see `outcomeOf`. */
  bubbleDuration: number;
  allowDownload: boolean;
  compressionQuality: Quality;
}

export type Press =
  | { on: "badge" | "viewOnceRow" }
  /** 0 is the menu's "Off". */
  | { on: "timerRow"; seconds: number }
  | { on: "download"; isAllowed: boolean }
  | { on: "quality"; quality: Quality };

export function afterPress(choices: SendChoices, press: Press): SendChoices {
  const { viewOnce } = choices;
  const viewedOnce = { ...choices, viewOnce: true, allowDownload: false };
  switch (press.on) {
    case "badge":
      return viewOnce ? { ...choices, viewOnce: false } : viewedOnce;
    case "viewOnceRow":
      return viewedOnce;
    case "timerRow":
      return { ...choices, viewOnce: false, bubbleDuration: press.seconds };
    case "download":
      return { ...choices, allowDownload: press.isAllowed, viewOnce: viewOnce && !press.isAllowed };
    case "quality":
      return { ...choices, compressionQuality: press.quality };
  }
}

export function outcomeOf(choices: SendChoices): SendChoices {
  return choices.viewOnce ? { ...choices, bubbleDuration: 0 } : choices;
}
