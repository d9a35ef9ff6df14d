import { requireCurrentUser } from "@/core/account";
import { conversationsMerged } from "@/transport";
import { EGroupTypes } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { refreshGroup } from "../record/groups";

const CHANGING = new Set<unknown>([
  EGroupTypes.ADD_USERV2,
  EGroupTypes.CONFIG_CHANGE,
  EGroupTypes.ON_ACCEPT_INVITE,
  EGroupTypes.REJECT_GROUP,
  EGroupTypes.REMOVE_JOIN_REQUEST,
  EGroupTypes.REMOVE_USER,
]);

/**
 * A connection begins with the server's list of groups, which undoes what was changed here while
 * offline. Once the server has that too, its word is the newest again.
 */
export async function followAcceptedRequest(request: unknown): Promise<void> {
  const { type, groupId, message } = recordFrom(request);
  if (!CHANGING.has(type) && !CHANGING.has(recordFrom(message).type)) return;
  const account = requireCurrentUser();
  await conversationsMerged();
  await refreshGroup(textFrom(groupId), account);
}
