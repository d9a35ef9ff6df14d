import type { TestServer } from "@testing/network/server";
import { loadGroups, type Member, openMember } from "@testing/phones/grouping";
import { openMessenger } from "@testing/phones/messenger";
import type { Expected, Held, History } from "../model";

export interface Person {
  name: string;
  number: string;
  /** The one that he has now. */
  phone: Member;
  isAway: boolean;
  /** His phone is lost, and he hasn't signed in on a new one yet. */
  isWithoutPhone: boolean;
  /** He takes part in the group. */
  isIn: boolean;
}

export async function enter(server: TestServer, name: string): Promise<Person> {
  const phone = await openMember(server, name);
  return {
    name,
    number: phone.userNumber,
    phone,
    isAway: false,
    isWithoutPhone: false,
    isIn: false,
  };
}

async function loadSignIn() {
  const { SignIn } = await import("@/account/login/flow/SignIn");
  const { signOut } = await import("@/account/dialogs/signOut");
  return { ...(await loadGroups()), SignIn, signOut };
}

/** Signs in on a new phone, with new keys. The messages on the old phone are gone. */
export async function changePhone(server: TestServer, person: Person): Promise<void> {
  const { number: userNumber, phone: old } = person;
  const phone = await openMessenger(server, "Guest", { load: loadSignIn, connect: false });
  await phone.signOut(false);
  const signIn = new phone.SignIn(userNumber);
  const asked = await signIn.onLoginPin(old.pin);
  const outcome =
    asked.kind === "deviceChange"
      ? await signIn.confirmDeviceChange({ ...asked.other, isDeleteData: false })
      : asked;
  if (outcome.kind !== "signedIn") throw new Error(`The sign-in ended as ${outcome.kind}`);
  await phone.transport.InitSocket();
  person.phone = Object.assign(phone, { userNumber, userName: person.name });
}

const NOTHING: History = { messages: [], isListed: false };

/** The group as a phone holds it, in the form of the verdict. */
export async function historyOf({ phone, number }: Person, groupId: string): Promise<History> {
  if (!(await phone.dbService.getConversationsbyId(groupId))) return NOTHING;
  const rows = await phone.dbService.getMessagebyChatId(groupId);
  const messages = rows
    .filter(({ type, isMsgDeleted }) => type === "text" && !isMsgDeleted)
    .toSorted((one, other) => Number(one.time) - Number(other.time))
    .map((row): Held => {
      const reactions: Expected["reactions"] = {};
      for (const [emoji, users] of Object.entries(row.reactions)) {
        for (const user of users) reactions[user] = emoji;
      }
      return {
        chatId: groupId,
        created: row.created,
        author: row.user,
        text: row.isDecryptionFailed ? `unreadable, by ${row.user} at ${row.created}` : row.content,
        hasText: true,
        isEdited: row.edited,
        reactions,
        isSent: row.user !== number || row.isMsgSent,
      };
    });
  return { messages, isListed: true };
}
