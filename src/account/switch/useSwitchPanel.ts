import { useEffect, useState } from "react";
import { createReplyGuard } from "@/core/async/lateReplies";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { modalUpdates } from "@/core/modals";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { showTab } from "@/ui/shell/navigation/navigator";
import { lateCode } from "@/ui/shell/views/lateCode";
import type { SwitchPanelProps } from "./accounts";
import { closePanels, type SwitchPanel } from "./panels";

type Accounts = typeof import("./accounts");

const accounts = lateCode("account switch", () => import("./accounts"));

const LARGEST_COUNT = 9;

export function shortCount(count: number): string {
  return count > LARGEST_COUNT ? `${LARGEST_COUNT}+` : String(count);
}

/**
 * Under a decoy PIN it lists the signed-in account alone, as on a phone that knows no other. It is there at once: opened
 * only when a start has brought the engines, it would lie over whatever somebody has gone on to. A choice that waits for
 * them is off with the next one, and with the panel.
 */
export function openSwitchPanel(panel: SwitchPanel): void {
  accounts.tell("Marking the counts as seen", (it) => it.markCountsSeen());
  const choices = createReplyGuard();
  function choose(what: string, follow: (it: Accounts) => unknown): void {
    const isWanted = choices.begin();
    accounts.tell(what, (it) => isWanted() && follow(it));
  }
  emitLocalEvent(modalUpdates, {
    modalName: panel,
    showHide: true,
    props: {
      onAccSelect: (account) => choose("Switching accounts", (it) => it.switchTo(account)),
      addNewAccount: () => choose("Adding an account", (it) => it.addAccount()),
      onClose: closePanels,
      settingNavigation: () => showTab("Settings"),
    } satisfies SwitchPanelProps,
    onGone: choices.cancel,
  });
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
  return { unseen, open: () => openSwitchPanel(panel) };
}
