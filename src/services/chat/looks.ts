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
const globalColors = () => prefs.globalChatColors.get().replaceAll('"', "");

function applyWallpaper(chat: ChatDetails | null): void {
  const stored = chat?.background || prefs.globalWallpaper.get();
  const wallpaper = unwrapJson(stored);
  if (isRecord(wallpaper)) globalState.currentWallpaper = wallpaper;
  else if (!stored || stored.includes("default")) globalState.currentWallpaper = "default";
}

/** Puts the chat's bubble colours and wallpaper in force. */
export function applyChatLooks(chat: ChatDetails | null): void {
  globalState.globalChatColors = chat?.chatColors || globalColors() || builtInColors();
  applyWallpaper(chat);
}

/** The same, but where no colours were ever chosen, the first ones become the choice. */
export function adoptChatLooks(chat: ChatDetails | null): void {
  if (!chat?.chatColors && !globalColors()) prefs.globalChatColors.set(FIRST_COLORS);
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
  prefs.globalChatColors.set(chatColors);
  return { ...group, chatColors };
}

/** Official accounts always write in the app's own colours. */
export function getChatBgColor(message: Pick<MessageRecord, "user" | "isMine">): BubbleColorSet {
  const name = isSpecialNumber(message.user) ? builtInColors() : globalState.globalChatColors;
  const { sender, receiver } = getChatBubbleColorTheme(name);
  return message.isMine ? sender : receiver;
}
