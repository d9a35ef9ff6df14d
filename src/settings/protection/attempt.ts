import { logFailure } from "@/core/debugLog";
import { tellNotSaved } from "../page/changeSetting";

/** For what is stored on this phone first: only a phone that can't store it fails. */
export async function attempt(what: string, work: () => Promise<unknown>): Promise<void> {
  try {
    await work();
  } catch (error) {
    logFailure(what, error);
    tellNotSaved();
  }
}
