import { currentUserNumber } from "@/core/account";
import { EListners } from "@/core/channels";
import { tolerate } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { device } from "@/device";
import { textFrom, userNumberFrom } from "@/wire/fields";
import { isOn, recordFrom } from "@/wire/json";
import { rememberedCountsReplyShape } from "@/wire/socket/replies";
import { checked } from "@/wire/socket/shapes";
import { controlPorts } from "../ports";

/** The server's word that the account has moved to another device, so that this one forgets it. */
export async function processDeviceChanged(payload: unknown): Promise<void> {
  const notice = recordFrom(payload);
  const account = currentUserNumber();
  const newDevice = textFrom(notice.udid);
  if (!account || userNumberFrom(notice.to) !== account) return;
  if (!newDevice || newDevice === device.info.uniqueId) return;

  const isWipe = isOn(notice.isDeleteData);
  // The erasure is noted first: whoever has found the phone may kill the app, and keep it off the line.
  if (isWipe) {
    const owed = [prefs.PEOPLE_OWED, prefs.ERASURE_OWED].map((mark) => mark.of(account).save(true));
    await tolerate("Noting an erasure", Promise.all(owed));
  }
  try {
    await dbService.deleteRememberAccount(account);
    if (isWipe) await dbService.deleteMyData(account);
  } finally {
    if (account === currentUserNumber()) {
      await controlPorts.signoutProcess({ isDeleteData: isWipe, isDeviceChange: true });
    }
  }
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
    if (isNews) await dbService.updateRememberAccountCountSeenFalse();
  }
  emitLocalEvent(EListners.rememberedAccountCountListner);
}
