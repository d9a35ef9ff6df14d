import { logFailure } from "@/core/debugLog";

/** For a step that is waited for, and whose failure must not stop the steps after it. */
export async function tolerate(what: string, work: Promise<unknown>): Promise<void> {
  try {
    await work;
  } catch (error) {
    logFailure(what, error);
  }
}
