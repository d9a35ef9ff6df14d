/** Making a group, and letting people into it. */
import { RefusalError, refusalCode, refusalIn } from "@/api/errors";
import { requireCurrentUser } from "@/core/account";
import { inBackground, tolerate } from "@/core/debugLog";
import { trim, trimName } from "@/core/helpers/text";
import { getAccurateTime, getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { assertSignedIn } from "@/messaging/friends/store";
import { newPushToken } from "@/messaging/outbox/push";
import { socketService } from "@/transport";
import { EGroupEvents, EGroupTypes, WHOCANPOSTINGROUP } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { recordFrom } from "@/wire/json";
import {
  createGroupReplyShape,
  type GroupConfigRequest,
  type GroupKeyData,
} from "@/wire/socket/groups";
import { checked } from "@/wire/socket/shapes";
import { createGroupKey } from "../keys/groupKeys";
import { bannersFor, storeBanners } from "../record/banners";
import { refreshGroup } from "../record/groups";
import { joining } from "../record/lists";
import { pushFields } from "../send/push";
import { systemMessage } from "../send/system";
import { groupStanding } from "../standing";
import { askOfServer, changeGroup, requireGroup } from "./telling";

export interface NewGroup {
  name: string;
  description?: string;
  /** Their user numbers. */
  members: readonly string[];
}

/** A group's id is the moment of its creation, so another group may have the same. */
const MOST_TRIES = 5;

type Creation = Extract<GroupConfigRequest, { type: typeof EGroupTypes.CREATE_GROUPV4 }>;

/** The last creation, until it is answered. Asked for again, it mustn't become a second group. */
let unanswered: { wish: string; groupId: string } | undefined;

async function makeOnServer(
  details: Omit<Creation, "groupId" | "type">,
  wish: string,
): Promise<GroupKeyData> {
  let reply: unknown;
  for (let tries = 0; tries < MOST_TRIES; tries++) {
    const groupId = unanswered?.wish === wish ? unanswered.groupId : String(getUniqueMessageTime());
    const request: Creation = { ...details, type: EGroupTypes.CREATE_GROUPV4, groupId };
    unanswered = { wish, groupId };
    reply = await socketService.askServer(EGroupEvents.GROUP_CONFIG, request);
    unanswered = undefined;
    const answer = checked(createGroupReplyShape, reply);
    if (answer) return answer.data;
    if (recordFrom(recordFrom(reply).data).statusCode !== "group_exists") break;
  }
  throw refusalIn(reply);
}

export interface Created {
  groupId: string;
  /** Those of the members whom the server has let in. */
  invited: string[];
}

/**
 * Makes a group and invites its members. Nothing is stored before the server has made it, and once it
 * has, the next connection brings whatever a kill leaves out.
 */
export async function create({ name, description = "", members }: NewGroup): Promise<Created> {
  const account = requireCurrentUser();
  const groupName = trimName(name);
  if (!groupName) throw new ExpectedError("A group needs a name");
  const groupDescription = trim(description);
  const pushId = newPushToken("");
  const wish = JSON.stringify([account, groupName, groupDescription, members]);
  const keys = await makeOnServer({ groupName, groupDescription, pushId }, wish);
  assertSignedIn(account);

  const { groupId } = keys;
  await dbService.addConversation(
    {
      chatId: groupId,
      created: groupId,
      updated: getAccurateTime(),
      creator: account,
      admin: [account],
      chatContainIDs: [account],
      users: [account],
      isGroup: true,
      whoCanPost: WHOCANPOSTINGROUP.EVERYONE,
      groupName,
      groupDescription,
      pushId,
    },
    false,
    account,
  );
  if (!(await createGroupKey(keys, account))) {
    throw new ExpectedError("The group's key can't be read");
  }
  // The group exists by now, so a failed invitation can be reported and repeated from within it.
  const inviting = sendAddRequest(groupId, members);
  const invited = await tolerate("Inviting to a new group", inviting, []);
  return { groupId, invited };
}

/** An invitation as it travels. The server seals the key for each by itself. */
function invitation(groupId: string, type: EGroupTypes, userNumbers: readonly string[]) {
  return { groupId, userNumbers: [...userNumbers], message: systemMessage(groupId, type, "") };
}

/** Some may not want to be invited: resolves with those whom the server has let in. */
export async function sendAddRequest(
  groupId: string,
  numbers: readonly string[],
): Promise<string[]> {
  const { account, group: own } = await requireGroup(groupId);
  const invited = [...new Set(numbers)].filter((number) => number !== account);
  if (invited.length === 0) return [];
  const type = EGroupTypes.REQUEST_ADD_USER_V4;
  const request = invitation(groupId, EGroupTypes.REQUEST_ADD_USER, [...invited, account]);
  const push = pushFields(own, { type, created: request.message.created, user: account });
  await askOfServer(EGroupEvents.GROUP_CONFIG, { ...request, ...push, type, from: account });
  const group = await refreshGroup(groupId, account);
  const isAdmitted = (number: string) =>
    group !== null && ["invited", "member", "admin"].includes(groupStanding(group, number));
  return invited.filter(isAdmitted);
}

/** Invites people, and says in the chat on this phone whom one has added. */
export async function invite(groupId: string, numbers: readonly string[]): Promise<string[]> {
  const account = requireCurrentUser();
  const admitted = await sendAddRequest(groupId, numbers);
  const line = { type: EGroupTypes.ADD_USER, chatId: groupId, user: account };
  await storeBanners(bannersFor(line, admitted), account);
  return admitted;
}

export async function cancelInvitation(groupId: string, userNumber: string): Promise<void> {
  const own = await requireGroup(groupId);
  const type = EGroupTypes.REMOVE_JOIN_REQUEST;
  await changeGroup(own, [{ type, groupId, userNumber, chosenAt: getAccurateTime() }]);
}

const isWithdrawn = (error: unknown) =>
  error instanceof RefusalError && refusalCode(error.data) === "not_possible";

/**
 * Lets people in who have asked to join. Each is a change of its own, since the server may refuse one of them: whoever
 * has withdrawn his request goes from the list, which says enough where others were let in.
 */
export async function grant(groupId: string, numbers: readonly string[]): Promise<void> {
  const { account, group } = await requireGroup(groupId);
  const type = EGroupTypes.ON_ACCEPT_INVITE;
  const answers = numbers.map((number, index) => {
    const request = { ...invitation(groupId, type, [number]), type };
    const { created } = request.message;
    const earlier = joining(group, ...numbers.slice(0, index));
    const line = { type: EGroupTypes.ADD_USER, about: [number], created };
    return changeGroup({ account, group: { ...group, ...earlier } }, [request], line);
  });
  const outcomes = await Promise.allSettled(answers);
  const failures = outcomes.flatMap((it) => (it.status === "rejected" ? [it.reason] : []));
  const isNobodyIn = failures.length === numbers.length;
  const failure = failures.find((error) => isNobodyIn || !isWithdrawn(error));
  if (failure) throw failure;
}

async function answerRequests(
  eventName: EGroupEvents,
  groupId: string,
  userNumbers: readonly string[],
): Promise<void> {
  const { account } = await requireGroup(groupId);
  try {
    await askOfServer(eventName, { groupId, userNumbers });
  } finally {
    // A refusal too says that others have answered.
    inBackground("Reading a group again", refreshGroup(groupId, account));
  }
}

export const refuse = (groupId: string, numbers: readonly string[]): Promise<void> =>
  answerRequests(EGroupEvents.CANCEL_PENDING_INVITE, groupId, numbers);

export const forgive = (groupId: string, number: string): Promise<void> =>
  answerRequests(EGroupEvents.REMOVE_USERS_FROM_REJECTED_LINKS, groupId, [number]);
