import { useEffect, useState } from "react";
import { EListners } from "@/core/channels";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { lateCode } from "@/ui/shell/views/lateCode";
import type { SwitchPanel } from "./accounts";

const accounts = lateCode("account switch", () => import("./accounts"));

const LARGEST_COUNT = 9;

export function shortCount(count: number): string {
  return count > LARGEST_COUNT ? `${LARGEST_COUNT}+` : String(count);
}

/** For a control that opens a panel and shows what waits in the other accounts until then. */
export function useSwitchPanel(panel: SwitchPanel) {
  const [unseen, setUnseen] = useState(0);
  const count = () =>
    accounts.tell("Counting the other accounts' messages", async (it) =>
      setUnseen(await it.countUnseen()),
    );
  useEffect(count, []);
  useLocalEvent(EListners.rememberedAccountCountListner, count);
  const open = () => accounts.tell("Opening the account switch", (it) => it.openSwitchPanel(panel));
  return { unseen, open };
}
