/** The bubble colours and the wallpaper that are in force. */
import { currentUserNumber } from "@/core/account";
import { createStore } from "@/core/createStore";
import { globalState } from "@/core/globalState";
import { isSpecialNumber } from "@/core/helpers/people";
import { prefs } from "@/core/prefs";
import {
  type BubbleColorSet,
  bubbleColorList,
  getChatBubbleColorTheme,
} from "@/core/theme/bubbleThemes";
import { dbService } from "@/db";
import { isRecord, recordFrom, unwrapJson } from "@/wire/json";
import type { ChatDetails } from "@/wire/records/conversation";
import type { MessageRecord } from "@/wire/records/message";

export type Wallpaper = typeof globalState.currentWallpaper;

const FIRST_COLORS = "twilightHarmony";

const isDark = () => globalState.theme === "dark";
const builtInColors = () => (isDark() ? "originalDark" : "originalLight");
const storedColors = () => prefs.globalChatColors.of(currentUserNumber());
export const globalColors = () => storedColors().get().replaceAll('"', "");

/** The name of the bubble theme in force, for what is drawn in its colours. */
export const bubbleTheme = createStore("");

export function putInForce(colors: string, wallpaper: Wallpaper): void {
  globalState.globalChatColors = colors;
  globalState.currentWallpaper = wallpaper;
  bubbleTheme.set(colors);
}

/** What can't be read leaves the last one in force. */
function wallpaperFor(chat: ChatDetails | null): Wallpaper {
  const stored = chat?.background || prefs.globalWallpaper.of(currentUserNumber()).get();
  const wallpaper = unwrapJson(stored);
  if (isRecord(wallpaper)) return wallpaper;
  return !stored || stored.includes("default") ? "default" : globalState.currentWallpaper;
}

/** Puts the chat's bubble colours and wallpaper in force. */
export function applyChatLooks(chat: ChatDetails | null): void {
  putInForce(chat?.chatColors || globalColors() || builtInColors(), wallpaperFor(chat));
}

/** Puts the chat's looks in force. Where no colours were ever chosen, the first ones become the choice. */
export function adoptChatLooks(chat: ChatDetails | null): void {
  if (!chat?.chatColors && !globalColors()) storedColors().set(FIRST_COLORS);
  applyChatLooks(chat);
}

function themeOfCustomColors(stored: string): string {
  const { sendingBubbleColor } = recordFrom(stored);
  const themes = Object.entries(bubbleColorList);
  return themes.find(([, { sender }]) => sender.bg[0] === sendingBubbleColor)?.[0] ?? "";
}

/** Colours were once stored as values, one set for each app theme; now a theme is named. */
export async function withNamedColors(group: ChatDetails): Promise<ChatDetails> {
  const field = isDark() ? "chatColorsDark" : "chatColorsLight";
  if (group[field]) {
    const change = { [field]: "", chatColors: themeOfCustomColors(group[field]) };
    await dbService.updateConversationsbyId(group.chatId, change);
    return { ...group, ...change };
  }
  const stored = isDark() ? prefs.globalChatColorsDark : prefs.globalChatColorsLight;
  const custom = stored.get();
  if (!custom) return group;
  const chatColors = themeOfCustomColors(custom);
  stored.remove();
  storedColors().set(chatColors);
  return { ...group, chatColors };
}

/** Official accounts always write in the app's own colours. */
export function getChatBgColor(
  message: Pick<MessageRecord, "user" | "isMine">,
  theme = globalState.globalChatColors,
): BubbleColorSet {
  const name = isSpecialNumber(message.user) ? builtInColors() : theme;
  const { sender, receiver } = getChatBubbleColorTheme(name);
  return message.isMine ? sender : receiver;
}
