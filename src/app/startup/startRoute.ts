import type { Corvel } from "@/core/corvel";
import { isSecondStepOwed } from "@/core/corvel/accountSettings";

export interface StartRoute {
  isLocked: boolean;
  /** Absent when the lock leads on, once the PIN is right. */
  routeName?: "messages" | "twoFactorVerification" | "verifyPin";
}

/** Where a signed-in account starts. */
export function startRouteOf(user: Corvel, isAfterKeyChange: boolean): StartRoute {
  if (!user.digitPin?.length) return { isLocked: false, routeName: "verifyPin" };
  if (isSecondStepOwed(user)) {
    // Else the owner, back at his phone, would confirm a PIN that somebody else has chosen there.
    const isPinFirst = !user.pin || user.isPinUnconfirmed;
    return { isLocked: false, routeName: isPinFirst ? "verifyPin" : "twoFactorVerification" };
  }
  if (!isAfterKeyChange) return { isLocked: true };
  return { isLocked: true, routeName: user.pin ? "messages" : "verifyPin" };
}
