/*
 * Hands the server's slot the group's id and name, in an object that is renewed only when either
 * changes.
 */
import { useMemo } from "react";
import { ServerSlot } from "@/ui/home/layouts/ServerSlot";
import { useGroup } from "../context";

export function GroupServerSlot() {
  const id = useGroup(({ chatId }) => chatId);
  const name = useGroup(({ chat }) => chat.groupName);
  const context = useMemo(() => ({ group: { id, name } }), [id, name]);
  return <ServerSlot slot="group_header" context={context} />;
}
