/*
 * Resolves a personal invitation, from a link or a scanned code, and turns the server's answer
 * into an event with the inviter's details, an opened chat or a message that says why not. Group
 * links are handed on at the entrance. `getURLData` asks the server and waits out a lock,
 * `processURLData` sorts the reply, and `openKnown` takes those who are contacts or requests
 * already. Whether a scanner was used travels along, because it has to be resumed once a refusal
 * has been told.
 */
import { apiService } from "@/api";
import { RefusalError } from "@/api/errors";
import { failureText } from "@/api/refusalText";
import { alertService, showMessage } from "@/core/alerts";
import { isConcealing, whenChatsMayShow } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { EListners } from "@/core/channels";
import { logFailure } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { watchChatInFront } from "@/core/state/chatInFront";
import { type TextKey, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { checkIfFriends, createChatID, getChangedFriend } from "@/messaging/friends/lookup";
import type { ApiReply } from "@/wire/records/account";
import { openChat, openQuickChat } from "../chat/opening";
import { withMainSpinner } from "../device/spinner";
import { refuseBehindDecoy } from "./behindDecoy";
import { checkGroupLinkValidOrNot } from "./groupInvitations";
import { noteFollowed } from "./invited";
import { keyOfLink, kindOfLink } from "./kinds";
import { greetInviter } from "./newContact";

/** The code is still in front of the camera, which would read it again at once. */
const SCANNER_PAUSE_MS = 1000;

/**
 * A status code that isn't listed, or is absent, gives no text, and `processURLData` goes on to
 * its later cases.
 */
const REFUSAL_TEXTS = new Map<string | undefined, TextKey>([
  ["expired", "ALERT15"],
  ["not_possible", "ALERT13"],
  ["not_found", "ALERT17"],
  ["multi_clicked_error", "LINK_ALREADY_USED"],
]);

/** What the server says of a link that was replaced. */
const NO_LONGER_VALID = { status: "error", data: { statusCode: "expired" } } as const;

export function resumeScannerSoon(): void {
  setTimeout(
    () => emitLocalEvent(EListners.resumePreview, { isModalOpen: false }),
    SCANNER_PAUSE_MS,
  );
}

interface Following {
  /** Whether the person still waits for what the link leads to. */
  isWanted?: () => boolean;
  /** Before anybody is added. */
  asksFirst?: boolean;
}

/** Opens the chat with somebody who needn't be added any more. */
async function openKnown(
  userNumber: string,
  isRequest: boolean,
  { isWanted, isFromQrScreen }: { isWanted(): boolean; isFromQrScreen: boolean },
): Promise<void> {
  const { isFriend, user } = await checkIfFriends(userNumber);
  // If the person has gone on during the lookup, no chat is pushed in front of him.
  if (!isWanted()) return;
  const chatId = createChatID(userNumber);
  // A request that has become a contact by now opens as an ordinary chat, since `isSpam` follows
  // the fresh lookup and not the server's word.
  if (isRequest) return openChat(chatId, user, { isSpam: !isFriend });
  if (isFriend) return openQuickChat(chatId, user);
  // The two may have become contacts by a request whose answer was lost. Then nobody was told how.
  const isSameAccount = watchAccount();
  const friend = await getChangedFriend(userNumber);
  const chat = await dbService.getConversationsbyId(chatId);
  if (!isSameAccount()) return;
  // A stored chat means that no greeting is due, so following the link again doesn't greet twice.
  if (!chat) {
    await greetInviter(friend, { isFromQrScreen });
    if (!isSameAccount()) return;
  }
  return openQuickChat(chatId, friend);
}

/** Acts on the server's word about a personal link. */
export async function processURLData(
  reply: ApiReply<{ userNumber: string; userName: string }>,
  fromQrScanner = false,
  { isWanted = watchChatInFront(), asksFirst = fromQrScanner }: Following = {},
): Promise<void> {
  // Nobody is added here: the listeners of the event get the number and name. The two flags are
  // spread in only when they are true, so an absent key means no.
  if (reply.status !== "error") {
    const origin = fromQrScanner ? { isFromQrScreen: true } : {};
    const manner = asksFirst ? { asksFirst } : {};
    return emitLocalEvent(EListners.deepLinkClicked, { ...reply.data, ...origin, ...manner });
  }
  // The data of an error may be a bare string. Then code and number are both undefined, and the
  // reply falls through to the last lines.
  const { statusCode, userNumber } = typeof reply.data === "string" ? {} : reply.data;
  // The number makes the difference: "not_possible" with one gives ALERT_BLOCKED_BY_ME, without
  // one ALERT13 from the map.
  const isBlockedByMe = statusCode === "not_possible" && userNumber;
  const text = isBlockedByMe ? "ALERT_BLOCKED_BY_ME" : REFUSAL_TEXTS.get(statusCode);
  if (text) {
    return void alertService.alert({
      title: "Yarvo",
      message: translateText(text),
      buttons: [
        {
          text: translateText("OK"),
          style: "cancel",
          // The scanner waits for the OK, or it could read the same code again behind the alert.
          onPress: () => fromQrScanner && resumeScannerSoon(),
        },
      ],
    });
  }
  if (userNumber && (statusCode === "already_friends" || statusCode === "already_in_spam")) {
    const isRequest = statusCode === "already_in_spam";
    return openKnown(userNumber, isRequest, { isWanted, isFromQrScreen: fromQrScanner });
  }
  // A link that wasn't scanned ends here without a word; a scan needs an answer and a running
  // camera.
  if (!fromQrScanner) return;
  showMessage(translateText("CODE_LEADS_NOWHERE"), "neutral");
  resumeScannerSoon();
}

function tellUnresolved(error: unknown, fromQrScanner: boolean): void {
  if (fromQrScanner) {
    showMessage(failureText(error), "error");
    resumeScannerSoon();
  } else alertService.show(translateText("ALERT16"));
}

/**
 * Follows an invitation to a group or from a person. Whoever leaves the app meanwhile sees where it leads
 * after the next unlock. Never rejects.
 */
export async function getURLData(
  link: string,
  fromQrScanner = false,
  { isWanted = watchChatInFront(), asksFirst }: Following = {},
): Promise<void> {
  // Comes before the test for a decoy, because the group's own function has its own answer for
  // that case.
  if (kindOfLink(link) === "group") return checkGroupLinkValidOrNot(link, isWanted);
  if (isConcealing()) {
    // Without an error the made-up reply takes the usual path: its code "expired" finds ALERT15,
    // and a scanner resumes after the OK as it would for a real refusal.
    const tell = (error?: unknown) =>
      error ? tellUnresolved(error, fromQrScanner) : processURLData(NO_LONGER_VALID, fromQrScanner);
    return withMainSpinner(() => refuseBehindDecoy(tell));
  }
  const isSameAccount = watchAccount();
  // What follows the last slash: a link that ends in "/abc" gives "abc".
  const key = keyOfLink(link);
  globalState.clickedLinkGUID = key;
  try {
    const reply = await withMainSpinner(() => apiService.getShareURLData(key));
    // The spinner is over by now, but the answer is held back while the app is locked. Only then
    // is the account compared, since it may have changed meanwhile.
    await whenChatsMayShow();
    if (!isSameAccount()) return;
    // A refusal arrives as an ordinary reply and not as a throw, so it is wrapped for
    // `noteFollowed` to judge whether the matter is still open.
    if (reply.status === "error") noteFollowed(new RefusalError(reply.data));
    // Where `asksFirst` is undefined, the default applies: a scan asks before adding, a link
    // doesn't.
    await processURLData(reply, fromQrScanner, { isWanted, asksFirst });
  } catch (error) {
    // Also reached when acting on a good reply fails, for instance while a chat is opened. The
    // note is made before the wait, so it doesn't depend on an unlock.
    noteFollowed(error);
    logFailure("Resolving an invitation", error);
    await whenChatsMayShow();
    if (isSameAccount()) tellUnresolved(error, fromQrScanner);
  }
}
