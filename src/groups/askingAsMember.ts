import { socketService } from "@/transport";
import { ExpectedError } from "@/wire/expected";
import { isNotAllowed } from "@/wire/socket/replies";
import { checked } from "@/wire/socket/shapes";

/**
 * What the server tells only those whom a group concerns. Null when it says that the account isn't one of
 * them: messages and groups are let go on that word. Rejects when it says anything else.
 */
export async function askAsMember<Shape extends Parameters<typeof checked>[0]>(
  event: string,
  question: { groupId: string; userNumber?: string },
  shape: Shape,
) {
  const reply = await socketService.askServer(event, question);
  if (isNotAllowed(reply)) return null;
  const answer = checked(shape, reply);
  if (!answer) throw new ExpectedError("The server can't tell of the group now");
  return answer;
}
