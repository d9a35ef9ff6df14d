/** What somebody can do at the foot of a group's chat, by what he is to the group. */
import type { GroupStanding } from "@/groups/standing";
import { WHOCANPOSTINGROUP } from "@/wire/enums";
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

type Facts = Pick<ChatDetails, "whoCanPost" | "isPublicGroup">;

export function groupAreaOf(standing: GroupStanding, group: Facts): GroupArea {
  switch (standing) {
    case "admin":
      return "composer";
    case "member":
      return group.whoCanPost === WHOCANPOSTINGROUP.ADMIN_ONLY ? "adminsOnly" : "composer";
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
