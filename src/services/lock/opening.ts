/** What follows a PIN. It loads behind the lock, while somebody types. */
export { dbService } from "@/db";
export { settleTypedPin } from "../security/secretChange";
export { clearShownContent } from "../security/shownContent";
export {
  followRealPin,
  openRealApp,
  passesAsPin,
  stopConcealing,
  tellServerOfDecoyMode,
  verifySecurityPIN,
} from "../security/verifyPin";
export { signOutForLockout } from "../session/signOut";
export { resumeAfterUnlock } from "./afterUnlock";
