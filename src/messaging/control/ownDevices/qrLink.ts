/** The link behind the account's own QR code, which any of its devices may replace. */
import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { askForNewest, OutrunError } from "@/core/async/newestWord";
import { EListners } from "@/core/channels";
import { corvelService, ownSettings } from "@/core/corvel";
import { emitLocalEvent } from "@/core/events";
import { ExpectedError } from "@/wire/expected";
import { textFrom } from "@/wire/fields";
import type { OwnChange } from "./ownChange";

/** Takes over the server's link, and has it make one if need be. Gives the link only if it is new here. */
export function followQrLink(): Promise<string | undefined> {
  const isSameAccount = watchAccount();
  return askForNewest(async (asked) => {
    const { status, data: qrLink } = await apiService.createQRLink();
    if (status !== "ok" || typeof qrLink !== "string") throw new ExpectedError("No link was given");
    if (!isSameAccount() || qrLink === corvelService.get().qrLink) return undefined;
    if (ownSettings.isOutrun("qrLink", asked)) throw new OutrunError();
    await corvelService.set({ qrLink });
    return qrLink;
  });
}

/** Two devices may replace the link at once, and the event may have waited for days, so the server is asked. */
export const takeOverQrLink: OwnChange = async ({ qrLink, created }, account) => {
  await followQrLink();
  if (account !== currentUserNumber()) return;
  if (qrLink !== corvelService.get().qrLink || typeof qrLink !== "string") return;
  const time = Number.parseInt(textFrom(created), 10);
  const link = { qrLink, ...(Number.isFinite(time) && { qrLinkCreationTime: String(time) }) };
  await corvelService.set(link);
  emitLocalEvent(EListners.qrLinkSynced, link);
};
