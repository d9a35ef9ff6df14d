import { currentUserNumber } from "@/core/account";
import { checkFeatureAccess } from "@/core/corvel/featureAccess";
import { dbService } from "@/db";
import { type Offer, offerFor, type Recipients } from "./offer";

export const currentOffer = (to: Recipients): Offer =>
  offerFor(to, currentUserNumber(), {
    viewOnce: checkFeatureAccess("viewOnce"),
    groupTimer: checkFeatureAccess("groupTimer"),
    allowMediaDownload: checkFeatureAccess("allowMediaDownload"),
  });

/** By the last choice for them. A preview is given it, so that its switch doesn't turn before their eyes. */
export async function maySave(to: Recipients): Promise<boolean> {
  const { downloadChoiceOf: chatId } = currentOffer(to);
  return chatId !== undefined && dbService.maySaveFrom(chatId);
}
