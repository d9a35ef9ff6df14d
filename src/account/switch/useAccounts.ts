import { useEffect, useState } from "react";
import { EListners } from "@/core/channels";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import {
  countUnseen,
  listAccounts,
  openSwitchPanel,
  type SwitchPanel,
  signedInAccount,
} from "./accounts";

/** The signed-in account at once, the others as soon as they are read. */
export function useAccounts() {
  const [accounts, setAccounts] = useState(() => [signedInAccount()]);
  useEffect(() => void listAccounts().then(setAccounts), []);
  return [accounts, setAccounts] as const;
}

/** For a control that opens a panel and shows what waits in the other accounts until then. */
export function useSwitchPanel(panel: SwitchPanel) {
  const [unseen, setUnseen] = useState(0);
  useEffect(() => void countUnseen().then(setUnseen), []);
  useLocalEvent(EListners.rememberedAccountCountListner, () => void countUnseen().then(setUnseen));
  return { unseen, open: () => openSwitchPanel(panel) };
}
