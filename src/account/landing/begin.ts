import { navigationEmit } from "@/core/navigation";
import { mayUseThisWindow } from "./installFirst";

/** From a page that introduces Yarvo to the sign-up or the sign-in. */
export async function begin(
  routeName: "registerNumberScreen" | "loginNumberScreen",
): Promise<void> {
  if (await mayUseThisWindow()) navigationEmit({ type: "navigate", routeName });
}
