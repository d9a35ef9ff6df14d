/** What follows a PIN. It loads behind the lock, while somebody types. */
export { dbService } from "@/db";
export { passesAsPin } from "../security/concealment";
export { settleTypedPin } from "../security/secretChange";
export { openRealApp, stopConcealing, verifySecurityPIN } from "../security/verifyPin";
export { signOutForLockout } from "../session/signOut";
export { resumeAfterUnlock } from "./afterUnlock";
