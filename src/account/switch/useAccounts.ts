import { useEffect, useState } from "react";
import { listAccounts, signedInAccount } from "./accounts";

/** The signed-in account at once, the others as soon as they are read. */
export function useAccounts() {
  const [accounts, setAccounts] = useState(() => [signedInAccount()]);
  useEffect(() => void listAccounts().then(setAccounts), []);
  return [accounts, setAccounts] as const;
}
