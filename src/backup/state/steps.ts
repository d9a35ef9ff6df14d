/**
 * Carries a restore's phase and its count to a listening callback.
 */
export interface RestoreStep {
  phase: "downloading" | "database" | "media" | "done";
  current: number;
  total: number;
}

export type OnRestoreStep = (step: RestoreStep) => void;
