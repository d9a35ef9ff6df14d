/** Messages that tell of a group's members and settings. */
import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import type { ControlRule, Incoming } from "@/messaging/arrivals/incoming";
import { checkFriendAndSave } from "@/messaging/friends/lookup";
import { EGroupTypes } from "@/wire/enums";
import { userNumberFrom, userNumbersFrom } from "@/wire/fields";
import { isUserNumber } from "@/wire/numbers";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { settleGroupKey } from "../keys/groupKeys";
import { storeBanners } from "../record/banners";
import { refreshGroup, storeGroupFields } from "../record/groups";
import { declining, type Fields, including, joining, leaving, ruling } from "../record/lists";

/** Whom a message names. Some types carry words in place of a number, and mean their author. */
function namedIn({ content, user }: WireMessage): string {
  const number = userNumberFrom(content);
  return isUserNumber(number) ? number : user;
}

interface Telling {
  fields(group: ConversationRecord, message: WireMessage): Fields;
  /** Without a banner, the chat says nothing of the change. */
  banner?: EGroupTypes;
  /**
   * Whether this account's chat tells of the change, in the group as it is now. Always, if left
   * out.
   */
  isTold?(group: ConversationRecord, subject: string, account: string): boolean;
  subject?(message: WireMessage): string;
  /** Who made the change; the author, if left out. */
  actor?(message: WireMessage): string;
  after?(subject: string, incoming: Incoming): Promise<void>;
}

/**
 * A message that waited changes no list: the groups at the connection's start are newer. It only
 * leaves its line in the chat.
 */
function telling(rule: Telling): ControlRule {
  const { fields, banner, isTold = () => true, subject = namedIn, after } = rule;
  const { actor = ({ user }) => user } = rule;
  return {
    takesOwnCopy: true,
    ...(banner && { leavesRow: true }),
    async handle(incoming) {
      const { message, chatId, account, road } = incoming;
      const group = await dbService.getConversationsbyId(chatId, account);
      if (!group) return "done";
      const receiver = subject(message);
      const { user, created, time } = message;
      const changes = road === "live" ? fields(group, message) : {};
      const isLine = banner && isTold({ ...group, ...changes }, receiver, account);
      if (road === "live") await storeGroupFields(group, changes, account);
      if (isLine && !(await dbService.isMessageKnown(message, account))) {
        const people = { user, receiver, actor: actor(message) };
        await storeBanners([{ type: banner, chatId, ...people, created, time }], account);
      }
      await after?.(receiver, incoming);
      return "done";
    },
  };
}

async function partWith(member: string, { chatId, account }: Incoming): Promise<void> {
  if (member === account) await settleGroupKey(chatId, account);
}

async function meetMember(member: string, { chatId, account, road }: Incoming): Promise<void> {
  if (member !== account) {
    inBackground("Fetching a member", checkFriendAndSave(member));
  } else if (road === "live") {
    // The account has joined on another phone, and heard nothing of the other members while it was
    // only invited.
    inBackground("Reading a group's members", refreshGroup(chatId, account));
  }
}

export const MEMBER_RULES = {
  /** Whoever joins says so himself. Where an admin has granted his request, the server does, and names the admin. */
  [EGroupTypes.ADD_USER]: telling({
    fields: (group, { user }) => joining(group, user),
    banner: EGroupTypes.ADD_USER,
    subject: ({ user }) => user,
    actor: namedIn,
    after: meetMember,
  }),
  [EGroupTypes.REMOVE_USER]: telling({
    fields: (group, message) => leaving(group, namedIn(message)),
    banner: EGroupTypes.REMOVE_USER,
    after: partWith,
  }),
  [EGroupTypes.REJECT_GROUP]: telling({
    fields: (group, { user }) => declining(group, user),
    banner: EGroupTypes.REJECT_INVITATION,
    subject: ({ user }) => user,
    after: partWith,
  }),
  [EGroupTypes.INVITE_USER_AS_ADMIN]: telling({
    fields: (group, message) => ({
      invitedAdmins: including(group.invitedAdmins, namedIn(message)),
    }),
    banner: EGroupTypes.INVITE_USER_AS_ADMIN,
    // Only the member who was asked needs to know, and he may have answered on his other phone.
    isTold: ({ invitedAdmins }, asked, account) =>
      asked === account && invitedAdmins.includes(account),
  }),
  [EGroupTypes.ADD_USER_AS_ADMIN]: telling({
    fields: (group, { content }) => ruling(group, userNumbersFrom(content)),
  }),
  [EGroupTypes.REMOVE_ADMIN]: telling({
    fields: (group, { content }) => ruling(group, userNumbersFrom(content)),
  }),
  [EGroupTypes.GROUP_IMAGE]: telling({ fields: (_group, { content }) => ({ imageUrl: content }) }),
} satisfies Record<string, ControlRule>;
