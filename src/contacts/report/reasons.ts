/*
 * Holds the reasons offered for a report, keyed by what is reported: a person, a message or a
 * group. The reasons that these lists share are single objects.
 */
import type { TextKey } from "@/core/texts";

export interface Reason {
  text: TextKey;
  /** It must be said in words. */
  needsWords?: true;
}

const ILLEGAL: Reason = { text: "REPORT_REASON_7", needsWords: true };
const OTHER: Reason = { text: "REPORT_REASON_5", needsWords: true };
const HARM_TO_CHILDREN: Reason = { text: "REPORT_REASON_6" };

const ABOUT_PEOPLE: readonly Reason[] = [
  { text: "REPORT_REASON_1" },
  { text: "REPORT_REASON_2" },
  { text: "REPORT_REASON_3" },
  { text: "REPORT_REASON_4" },
  HARM_TO_CHILDREN,
  ILLEGAL,
  OTHER,
];

/**
 * `satisfies` checks the shape yet keeps the exact keys, so looking up an unknown one doesn't
 * compile.
 */
export const REPORT_REASONS = {
  user: ABOUT_PEOPLE,
  message: ABOUT_PEOPLE,
  group: [
    { text: "REPORT_REASON_8" },
    { text: "REPORT_REASON_9" },
    HARM_TO_CHILDREN,
    ILLEGAL,
    OTHER,
  ],
} satisfies Record<string, readonly Reason[]>;
