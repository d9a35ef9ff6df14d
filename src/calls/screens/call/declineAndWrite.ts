import { declineCall } from "@/calls/controls";
import type { Call } from "@/calls/currentCall";
import { runningCall } from "@/calls/lifecycle";
import { writeTo } from "@/contacts/lookup/cardActions";
import { checkIfFriends } from "@/messaging/friends/lookup";

/**
 * The phone goes on ringing unless the chat opens: the caller's settings may admit no message. A
 * person who answers meanwhile has changed his mind, and no later call is declined.
 */
export async function declineAndWrite({ key, participants }: Call): Promise<void> {
  const running = () => (runningCall()?.key === key ? runningCall() : undefined);
  const { user } = await checkIfFriends(participants[0].person.userNumber);
  const isAnswered = (running()?.phase ?? "incoming") !== "incoming";
  if (!isAnswered) await writeTo(user, () => running() && declineCall());
}
