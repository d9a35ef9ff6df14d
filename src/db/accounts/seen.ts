import { padNumber } from "@/wire/numbers";
import { getAllConversationsNumber } from "../conversations/unread";
import { updateRememberdAccountCount } from "./remembered";

/** Whoever uses the account sees what is unread there. Only more than that is news for the badge. */
export async function updateRememberAccountCount(userNumber: string): Promise<void> {
  const [unread] = (await getAllConversationsNumber([padNumber(userNumber)])) ?? [];
  const unreadCount = unread?.unreadCount ?? 0;
  await updateRememberdAccountCount({ userNumber, isCountSeen: true, unreadCount });
}
