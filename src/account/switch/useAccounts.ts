import { useEffect, useState } from "react";
import { type ListedAccount, listAccounts } from "./accounts";

/** Undefined until they are read: a list that grew then would put another row under the finger. */
export function useAccounts() {
  const [accounts, setAccounts] = useState<ListedAccount[]>();
  useEffect(() => void listAccounts().then(setAccounts), []);
  return [accounts, setAccounts] as const;
}
