/**
 * Changes what the account asks of its friends' phones about screenshots. The settings, the chats,
 * the notices and the news to each friend are one commit, so that a kill leaves no friend out.
 */
import { requireCurrentUser } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import {
  isProtectedAgainst,
  locksUnder,
  type ScreenshotSettings,
  type SsBlockGlobalSetting,
} from "@/db/screenshots/policy";
import { emitChatLockDataToServer, protectionNotice } from "@/messaging/control/locks/chatLocks";
import type { ScreenshotSetting } from "@/messaging/control/locks/unsentSettings";
import { assertSignedIn } from "@/messaging/friends/store";
import { emitControlMessage } from "@/messaging/outbox/control";
import { chooseInTurn, noteIfLatestChoice, tellerOf } from "@/messaging/telling/ownDevices";
import { commitAndTell, conversationsMerged } from "@/transport";
import { createChatID } from "@/wire/chatId";
import type { MessageRecord } from "@/wire/records/message";
import type { LockMaps } from "@/wire/socket/chatLocks";
import { noteUnsent, sendUnsentProtections } from "./protections";

interface News {
  to: string;
  hasChat: boolean;
  /**
   * Whether the server has the chat. A chat that was erased only here comes back with the locks
   * that it has there.
   */
  isOnServer: boolean;
  /** Only the entries that this account decides: an old copy of the others could undo them. */
  locks: LockMaps;
  notice: MessageRecord;
}

interface Change {
  name: ScreenshotSetting;
  settings: ScreenshotSettings;
  news: readonly News[];
  /** Writes before its first wait. */
  save(): Promise<void>;
}

async function newsFor(to: string, locks: LockMaps, account: string): Promise<News> {
  const chatId = createChatID(account, to);
  const hasChat = (await dbService.getConversationsbyId(chatId, account)) !== null;
  const isOnServer = hasChat || (await dbService.getErasuresOf(chatId, account)).length > 0;
  // The notice leaves by the socket's queue, so its row has nothing to wait for.
  const notice = { ...protectionNotice(chatId, locks, account), isMsgSent: true };
  return { to, hasChat, isOnServer, locks, notice };
}

function tell({ to, isOnServer, locks, notice }: News): void {
  const { type, conversationId: chatId, content, created } = notice;
  emitControlMessage({ to, type, chatId, content, created });
  if (isOnServer) emitChatLockDataToServer({ chatId, to, ...locks });
}

function store({ to, hasChat, locks, notice }: News, account: string): Promise<unknown>[] {
  const { conversationId: chatId } = notice;
  const isLetIn = locks.chatLockedForObj[to] === false;
  return [
    dbService.addMessage(notice, { account }),
    ...(hasChat ? [dbService.updateConversationChatLockOnSS(chatId, locks, account)] : []),
    ...(hasChat && isLetIn ? [dbService.resetSsUnblockRequestFor(chatId, to, account)] : []),
  ];
}

async function carryOut({ name, settings, news, save }: Change, account: string): Promise<void> {
  const protections = await dbService.protectionsUnder(settings, account);
  // Sends only the changed settings: this device's copy of the others may be old.
  const { blockUponNumbers, ...policy } = settings;
  const changed = name === "screenshotPolicy" ? policy : { blockUponNumbers };
  const tellOwnDevices = await tellerOf({ type: "screenshotSettings", name, settings: changed });
  assertSignedIn(account);
  await noteUnsent(name, account);
  const chosenAt = String(getUniqueMessageTime());
  await commitAndTell(
    () =>
      Promise.all([
        save(),
        noteIfLatestChoice({ type: name }, { chosenAt }, account),
        dbService.protectFriends(protections, account),
        ...news.flatMap((item) => store(item, account)),
      ]),
    () => {
      news.forEach(tell);
      // Told last: a device that knows a later choice then looks for chats in which this one has undone it.
      tellOwnDevices({ chosenAt });
    },
  );
  await noteUnsent(name, account);
  inBackground("Sending the screenshot settings", sendUnsentProtections());
}

/** Tells every contact, whether the policy has changed for them or not. */
export async function saveScreenshotPolicy(policy: SsBlockGlobalSetting): Promise<void> {
  const account = requireCurrentUser();
  // Just after connecting, the server's list of chats would put the old locks back.
  await conversationsMerged();
  await chooseInTurn(account, async () => {
    const { blockUponNumbers } = await dbService.getScreenshotSettings(account);
    const settings = { ...policy, blockUponNumbers };
    assertSignedIn(account);
    const contacts = await dbService.getMyFriends();
    const news = contacts.map(({ userNumber: friend }) => {
      const isProtected = isProtectedAgainst(settings, friend);
      const locks = {
        enableChatLockObj: { [account]: isProtected },
        chatLockedForObj: isProtected ? {} : { [friend]: false },
        blockUponSsForObj: {},
      };
      return newsFor(friend, locks, account);
    });
    const save = () => dbService.saveSsBlockGlobalSetting(policy, account);
    await carryOut(
      { name: "screenshotPolicy", settings, news: await Promise.all(news), save },
      account,
    );
  });
}

/** A friend who leaves the list is let back into the chat, and is protected against as the policy says. */
export async function saveBlockUponScreenshot(numbers: readonly string[]): Promise<void> {
  const account = requireCurrentUser();
  await conversationsMerged();
  await chooseInTurn(account, async () => {
    const stored = await dbService.getScreenshotSettings(account);
    const settings = { ...stored, blockUponNumbers: numbers };
    const changed = [
      ...numbers.filter((number) => !stored.blockUponNumbers.includes(number)),
      ...stored.blockUponNumbers.filter((number) => !numbers.includes(number)),
    ];
    const news = changed.map((friend) =>
      newsFor(friend, locksUnder(settings, friend, account), account),
    );
    // A new chat begins with the account's locks, so there is nobody to tell before.
    const inChats = (await Promise.all(news)).filter(({ isOnServer }) => isOnServer);
    const save = () => dbService.saveBlockUponSsNumbers(numbers, account);
    await carryOut({ name: "blockUponScreenshot", settings, news: inChats, save }, account);
  });
}
