import { listenForLockRequests } from "@/services/security/lock";

export function wireSecurity(): void {
  listenForLockRequests();
}
