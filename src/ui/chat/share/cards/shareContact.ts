import { alertService } from "@/core/alerts";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import type { ContactCard, GroupLinkCard } from "@/wire/records/cards";
import { dropWaitingCard, leaveCardFor } from "../../session/card";
import { openTarget } from "../targets/openTarget";
import { refusalOf } from "../targets/refusal";
import type { Target } from "../targets/target";

/** Opens the target's chat, which sends the card. After a refusal the picker stays. */
export async function shareContact(
  card: ContactCard | GroupLinkCard,
  target: Target,
  closePicker: () => void,
): Promise<void> {
  const refusal = await refusalOf(target);
  if (refusal) return alertService.show(refusal);

  leaveCardFor(target.chatId, card);
  if (target.kind === "group") emitLocalEvent(EListners.closeAllModals);
  closePicker();
  await openTarget(target);
  // Otherwise the card would go by itself, whenever that chat is next opened.
  if (globalState.currentChat !== target.chatId) dropWaitingCard();
}
