/** The values are what a chat's row stores. */
export const VoiceFiltersTypes = {
  Speed_Filter: "Speed Filter",
  Hacker_Filter: "Hacker Filter",
  Whisper_Filter: "Whisper Filter",
  Robot_Filter: "Robot Filter",
  Distorted_Filter: "Distorted Filter",
  Child_Filter: "Child Filter",
  Reverb_Filter: "Reverb Filter",
  Male_Filter: "Male Filter",
} as const;
export type VoiceFilterName = (typeof VoiceFiltersTypes)[keyof typeof VoiceFiltersTypes];

export const NO_VOICE_FILTER = "None";

/** Every voice works on one channel at this rate. */
export const SAMPLE_RATE = 48_000;
