/*
 * Gives the server a slot in the chat header and tells it who the partner is; special numbers get
 * no slot.
 */
import { useMemo } from "react";
import { isSpecialNumber } from "@/core/helpers/people";
import { ServerSlot } from "@/ui/home/layouts/ServerSlot";
import { peerName } from "../../session/peer";
import { usePair } from "../context";

export function ChatServerSlot() {
  const userNumber = usePair(({ peer }) => peer.person.userNumber);
  const name = usePair(peerName);
  // Memoised, so the slot gets a new object only when number or name changes.
  const context = useMemo(() => ({ chat: { userNumber, name } }), [userNumber, name]);
  return isSpecialNumber(userNumber) ? null : <ServerSlot slot="chat_header" context={context} />;
}
