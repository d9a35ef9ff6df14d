import { apiService } from "@/api";
import { isEmptyAppOpen } from "@/core/appLock";

/**
 * Behind a decoy nobody can be added, and whatever the server knows of an invitation would tell of the real account. So it is
 * only asked whether it is there: `tell` says that the link is no longer valid or, with an error, what is said without a line.
 */
export async function refuseBehindDecoy(tell: (error?: unknown) => unknown): Promise<void> {
  const error = await apiService.findServer().then(
    () => undefined,
    (cause: unknown) => cause,
  );
  // What its owner has opened himself is answered to him.
  if (isEmptyAppOpen()) tell(error);
}
