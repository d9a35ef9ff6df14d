/*
 * Starts signing in to the given account after mounting, with nothing but the waiting view on
 * screen.
 */
import { useEffect } from "react";
import { WaitingView } from "../login/WaitingView";
import { authenticateUser } from "../quickLogin/authenticateUser";
import type { AccountToOpen } from "../switch/openAccount";

interface QuickLoginProps {
  user: AccountToOpen;
  rememberAccount?: boolean;
}

export function QuickLoginView({ user, rememberAccount }: QuickLoginProps) {
  // React takes an effect's return value for a cleanup, so `void` drops the result. A new user
  // object runs this again.
  useEffect(() => void authenticateUser(user, rememberAccount), [user, rememberAccount]);
  return <WaitingView />;
}
