import { currentUserNumber } from "@/core/account";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { dbService } from "@/db";
import { textFrom } from "@/wire/fields";
import { isOn, recordFrom } from "@/wire/json";
import { rememberedCountsReplyShape } from "@/wire/socket/replies";
import { checked } from "@/wire/socket/shapes";
import { controlPorts } from "../ports";

/** For the notice that the account has moved to another device, as a push brings it. */
export async function processDeviceChanged(payload: unknown): Promise<void> {
  const { to, udid, isDeleteData } = recordFrom(payload);
  const change = { clearData: isOn(isDeleteData), to: textFrom(to), udid: textFrom(udid) };
  if (change.udid) await controlPorts.handleDeviceChange(change);
}

/** Sets the badges of the phone's other accounts to what they have unread here and on the server. */
export async function processRememberedAccountCount(reply: unknown): Promise<void> {
  const account = currentUserNumber();
  const waiting = checked(rememberedCountsReplyShape, reply)?.message ?? [];
  const others = waiting.filter(({ userNumber }) => userNumber !== account);
  if (others.length === 0) return;

  const stored = await dbService.getAllConversationsNumber(others.map((one) => one.userNumber));
  for (const { userNumber, count } of others) {
    const here = stored?.find((one) => one.userNumber === userNumber)?.unreadCount ?? 0;
    const unreadCount = count + here;
    const row = await dbService.getRememberAccount(userNumber);
    if (!row) continue;
    if (unreadCount === row.unreadCount) continue;
    // The count falls when something is erased, or read on another device, and that is no news.
    const isNews = unreadCount > row.unreadCount;
    const isCountSeen = row.isCountSeen && !isNews;
    await dbService.updateRememberdAccountCount({ userNumber, unreadCount, isCountSeen });
  }
  emitLocalEvent(EListners.rememberedAccountCountListner);
}
