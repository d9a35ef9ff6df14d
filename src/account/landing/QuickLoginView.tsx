import { useEffect } from "react";
import { authenticateUser } from "../quickLogin/authenticateUser";
import type { AccountToOpen } from "../quickLogin/openAccount";
import { WaitingView } from "../quickLogin/WaitingView";

interface QuickLoginProps {
  user: AccountToOpen;
  rememberAccount?: boolean;
}

export function QuickLoginView({ user, rememberAccount }: QuickLoginProps) {
  useEffect(() => void authenticateUser(user, rememberAccount), [user, rememberAccount]);
  return <WaitingView />;
}
