/** The looks of chats as chosen: for one chat, or for all that have none of their own. */
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { prefs } from "@/core/prefs";
import { getChatBubbleColorTheme } from "@/core/theme/bubbleThemes";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { noteIfLatestChoice } from "@/messaging/telling/ownDevices";
import { ExpectedError } from "@/wire/expected";
import { globalColors, putInForce } from "../chat/looks";
import { type WallpaperDescriptor, wallpaperFrom } from "./descriptor";

export interface ChatLooks {
  wallpaper: WallpaperDescriptor | null;
  /** A key of the bubble themes. */
  colors: string;
}

/** With an empty `chatId`, those of all chats. They are there at once, for a page's first drawing. */
export function looksOf(chatId: string): ChatLooks {
  const own = dbService.getCachedConversationById(chatId);
  const background = own?.background || prefs.globalWallpaper.of(currentUserNumber()).get();
  return {
    wallpaper: wallpaperFrom(background),
    colors: getChatBubbleColorTheme(own?.chatColors || globalColors()).key,
  };
}

/** Rejects when it can't be stored, and then nothing has changed. */
export async function saveForAllChats({ wallpaper, colors }: ChatLooks): Promise<void> {
  const account = requireCurrentUser();
  const wallpaperPref = prefs.globalWallpaper.of(account);
  const colorsPref = prefs.globalChatColors.of(account);
  const [oldWallpaper, oldColors] = [wallpaperPref.get(), colorsPref.get()];

  if (wallpaper) wallpaperPref.set(JSON.stringify(wallpaper));
  else wallpaperPref.remove();
  try {
    // The wallpaper that was set or removed just before is stored with the colours.
    await colorsPref.save(colors);
  } catch (error) {
    wallpaperPref.set(oldWallpaper);
    colorsPref.set(oldColors);
    throw error;
  }
  if (account === currentUserNumber()) putInForce(colors, wallpaper ?? "default");
}

const OWN_LOOKS = ["background", "chatColors"] as const;

/** Notes what has changed, so that a restored backup from before doesn't bring it back. Rejects when it can't be stored. */
export async function storeLooks(
  chatId: string,
  looks: Partial<Record<(typeof OWN_LOOKS)[number], string>>,
  account: string,
): Promise<void> {
  const stored = await dbService.getConversationsbyId(chatId, account);
  if (!stored) throw new ExpectedError("The chat isn't stored");
  const changed = OWN_LOOKS.filter((type) => (looks[type] ?? stored[type]) !== stored[type]);
  const chosenAt = String(getUniqueMessageTime());
  await dbService.inOneCommit(() =>
    Promise.all([
      dbService.updateConversationsbyId(chatId, looks, account),
      ...changed.map((type) => noteIfLatestChoice({ type, chatId }, { chosenAt }, account)),
    ]),
  );
}

/**
 * A chat that is given the wallpaper or the colours of all chats, by a reset or with another look of the other kind, goes
 * on following those. Rejects when it can't be stored. An open chat hears of it as of any change to its row.
 */
export async function saveForChat(chatId: string, { wallpaper, colors }: ChatLooks): Promise<void> {
  const account = requireCurrentUser();
  const ofAll = looksOf("");
  const chosen = wallpaper ? JSON.stringify(wallpaper) : "";
  const background = chosen === JSON.stringify(ofAll.wallpaper) ? "" : chosen;
  const chatColors = colors === ofAll.colors ? "" : colors;
  await storeLooks(chatId, { background, chatColors }, account);
}
