import { dbService } from "@/db";
import { setChatTimer } from "@/messaging/send/timer";
import type { PairState } from "./state";

export async function changePairTimer({ chatId, me }: PairState, seconds: number): Promise<void> {
  // Without a chat there is nobody to tell yet: the first message takes the timer along.
  if (!(await dbService.getConversationsbyId(chatId, me))) return;
  await setChatTimer({ account: me, chatId }, seconds);
}
