/** What somebody can do at the foot of a group's chat, by what he is to the group. */
import { type GroupStanding, mayWriteIn } from "@/groups/standing";
import type { ChatDetails } from "@/wire/records/conversation";

export type GroupArea =
  | "composer"
  /** Only admins post here. */
  | "adminsOnly"
  | "invitation"
  | "join"
  | "askToJoin"
  | "waiting"
  | "gone";

export function groupAreaOf(standing: GroupStanding, group: ChatDetails): GroupArea {
  if (mayWriteIn(group, standing)) return "composer";
  switch (standing) {
    case "admin":
    case "member":
      return "adminsOnly";
    case "invited":
      return "invitation";
    case "asking":
      return "waiting";
    case "visitor":
      return group.isPublicGroup ? "join" : "askToJoin";
    case "left":
    case "refused":
      return "gone";
  }
}
