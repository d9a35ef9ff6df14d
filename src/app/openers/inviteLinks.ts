/** Turns somebody's personal link or QR code into a contact and a chat. */
import { apiService } from "@/api";
import { limitText, refusalText } from "@/api/refusalText";
import { alertFailure } from "@/api/tellFailure";
import type { InviteAnswer, InviteCardProps, ShareRecord } from "@/contacts/invite/inviteCard";
import { alertService } from "@/core/alerts";
import { isConcealing, mayShowChats, whenChatsMayShow } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { EListners } from "@/core/channels";
import { inBackground, logFailure } from "@/core/debugLog";
import { emitLocalEvent, subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { checkIfFriends, createChatID, getChangedFriend } from "@/messaging/friends/lookup";
import { createSpamConversation } from "@/messaging/outbox/conversations";
import { addMessageSentYouInviteLink } from "@/messaging/send/inviteBanners";
import { openQuickChat } from "@/services/chat/opening";
import { withMainSpinner } from "@/services/device/spinner";
import { checkIfAnyIntentReceived } from "@/services/links/intents";
import { resumeScannerSoon } from "@/services/links/invitations";
import { noteFollowed } from "@/services/links/invited";
import { kindOfLink } from "@/services/links/kinds";
import { checkIfFirstInstallAndLinkClicked } from "@/services/links/launch";
import { greetInviter } from "@/services/links/newContact";
import { tables } from "@/ui/shell/tables";
import type { Refusal } from "@/wire/records/account";
import type { FriendRecord } from "@/wire/records/friend";

type Invitation = InviteCardProps["params"];
/**
 * Holds a friend or a refusal, never both. Neither is there if the account changed on the way, and
 * callers then do nothing.
 */
type Added = { friend: FriendRecord; refusal?: never } | { friend?: never; refusal?: Refusal };

/** If it doesn't load, the card says so. */
const loadCard = async () => tables.modals.ReqMsgPopup.view.load();
const closeCard = () => emitModalData("ReqMsgPopup", false);

/** Tells why a link leads no further. A camera that read it goes on once that is acknowledged. */
function tell(link: ShareRecord, message: string, afterwards?: () => void): void {
  const onPress = () => {
    if (link.isFromQrScreen) resumeScannerSoon();
    afterwards?.();
  };
  const buttons = [{ text: translateText("OK"), style: "cancel" as const, onPress }];
  alertService.alert({ title: "Yarvo", message, buttons });
}

/** Tells of a failure after a tap or a scan, since the person waits for the outcome. */
function tellIfFailed(what: string, link: ShareRecord, work: Promise<void>): void {
  // Taken before the work settles, so that the comparison is with the account that began it.
  const isSameAccount = watchAccount();
  work.catch(async (error: unknown) => {
    await whenChatsMayShow();
    // Whoever is signed in by now didn't ask for this, so the failure goes to the log alone.
    if (!isSameAccount()) return logFailure(what, error);
    const onClose = link.isFromQrScreen ? resumeScannerSoon : undefined;
    alertFailure(what, error, undefined, { onClose });
  });
}

/** Makes the two contacts of each other and opens their chat with a banner. */
async function addContact(link: ShareRecord, { withOwnBanner = true } = {}): Promise<Added> {
  const { userNumber, isFromQrScreen } = link;
  // Asked again after each wait below, since a sign-out may come in between and the rest would
  // then act for another account.
  const isSameAccount = watchAccount();
  const reply = await apiService.addFriendFromLink({ friendNumber: userNumber });
  if (!isSameAccount()) return {};
  if (reply.status !== "ok") return { refusal: reply.data };
  const friend = await getChangedFriend(userNumber);
  if (!isSameAccount()) return {};
  await greetInviter(friend, { isFromQrScreen, withOwnBanner });
  // The greeting is done by now, but another account must not be led into this chat.
  return isSameAccount() ? { friend } : {};
}

const openChatWith = (friend: FriendRecord) =>
  inBackground("Opening the new chat", openQuickChat(createChatID(friend.userNumber), friend));

/**
 * The spinner covers the adding and not the opening of the chat. A failure is left to
 * `tellIfFailed` in `askFirst`.
 */
async function accept(link: ShareRecord): Promise<void> {
  const { friend, refusal } = await withMainSpinner(() => addContact(link));
  if (friend) openChatWith(friend);
  if (refusal) tell(link, refusalText(refusal));
}

/** The invitation waits among the requests. */
async function putOff({ userNumber, isFromQrScreen }: ShareRecord): Promise<void> {
  // Taken and cleared before the first wait, so that the same key isn't reported twice.
  const key = globalState.clickedLinkGUID;
  globalState.clickedLinkGUID = null;
  if (key) inBackground("Reporting the answer", apiService.addLinkAction(key));
  const chatId = createChatID(userNumber);
  // A request from this person is there already, and a second banner would repeat it.
  if (await dbService.getSpamChatWithId(chatId)) return;
  await addMessageSentYouInviteLink(
    await createSpamConversation(userNumber),
    userNumber,
    isFromQrScreen,
  );
  // Read after the banner was added, so that the list gets the stored request.
  const request = await dbService.getSpamChatWithId(chatId);
  if (request) globalState.spamMessages.push(request);
}

function askFirst(invitation: Invitation): void {
  let isAnswered = false;
  function onPress(answer: InviteAnswer): void {
    // An OK without `openChat` is no answer yet: the card stays and can still be pressed.
    if (answer.status === "OK" && !answer.data?.openChat) return;
    closeCard();
    if (isAnswered) return;
    // Set before the work begins, so that a second tap can't add the contact twice.
    isAnswered = true;
    const answering = answer.status === "OK" ? accept(invitation) : putOff(invitation);
    tellIfFailed("Answering an invitation", invitation, answering);
  }
  // Closing without an answer neither accepts nor puts off. The event lets the camera go on.
  function closeModalCallback(): void {
    emitLocalEvent(EListners.resumePreview, { isModalOpen: false, isDeclined: true });
    closeCard();
  }
  // Here `isFromQrScreen` makes the card ask, wherever the link came from. The origin stays in
  // `params`: a link that waited at the lock has false there, and gets the banner of a link.
  emitModalData("ReqMsgPopup", true, {
    params: invitation,
    isFromQrScreen: true,
    onPress,
    closeModalCallback,
  });
}

/**
 * `allSettled` keeps a card that doesn't load from spoiling the adding, whereas a failure of
 * `addContact` rejects and is told by the listener.
 */
async function addAtOnce(invitation: Invitation): Promise<void> {
  const isSameAccount = watchAccount();
  // The card takes the place of the wait at once, so that the ground stays dim.
  const [{ friend, refusal }] = await withMainSpinner(() =>
    Promise.all([addContact(invitation), Promise.allSettled([loadCard()])]),
  );
  await whenChatsMayShow();
  // The contact may have been added long before the unlock, and somebody else may have signed in
  // since.
  if (!isSameAccount()) return;
  if (refusal) return tell(invitation, refusalText(refusal));
  if (!friend) return;
  // The contact exists by now, so these buttons undo nothing: they close the card, and
  // `okCallback` opens the chat as well.
  emitModalData("ReqMsgPopup", true, {
    params: invitation,
    isFromQrScreen: false,
    onPress: closeCard,
    closeModalCallback: closeCard,
    okCallback() {
      closeCard();
      openChatWith(friend);
    },
  });
}

/**
 * Settles once a card or an alert is up, without waiting for the person's answer. `askFirst`
 * therefore sees to its own failures.
 */
async function followInvitation(link: ShareRecord): Promise<void> {
  const isSameAccount = watchAccount();
  const { user, details } = await withMainSpinner(async () => {
    const { isFriend, user } = await checkIfFriends(link.userNumber);
    // For a friend the server isn't asked, and the missing `details` is what tells the two cases
    // apart below.
    const details = isFriend ? undefined : await apiService.getUserReferral(link.userNumber);
    return { user, details };
  });
  await whenChatsMayShow();
  if (!isSameAccount()) return;

  if (!details) {
    return tell(link, translateText("ALERT14", link.userName), () => {
      // Runs when the alert is acknowledged, which may be much later, so the account is compared
      // once more. Without `imHisFriend` the contact is added again, with no second banner on this
      // side.
      if (user.imHisFriend || !isSameAccount()) return;
      inBackground("Adding a contact again", addContact(link, { withOwnBanner: false }));
    });
  }
  if (details.status !== "ok")
    return tell(link, limitText(details.data) ?? translateText("ALERT16"));
  const otherUser = details.data;
  // A block on either side gives the same text.
  if (otherUser.isBlockedByFriend || otherUser.isBlockedByMe) {
    return tell(link, translateText("ALERT15"));
  }
  // `asksFirst` decides and not the origin, since a link from outside may have to ask too.
  return link.asksFirst ? askFirst({ ...link, otherUser }) : addAtOnce({ ...link, otherUser });
}

/** For the whole run: after an unlock, the server's answer may be quicker than the home screen. */
export function listenForInvitations(): void {
  subscribeTo(EListners.deepLinkClicked, (link) => {
    if (isConcealing()) return;
    const following = followInvitation(link);
    // After a success `noteFollowed` gets no argument, and after a failure it gets the error, so
    // it can tell them apart. An invitation whose answer was lost is taken up again at the next
    // start.
    following.then(() => noteFollowed(), noteFollowed);
    tellIfFailed("Following an invitation", link, following);
  });
}

/** Takes up what came before there was a home screen. Under a lock, the unlock does. */
export function followWaitingLink(): void {
  // Returns before anything is taken, so the link is still there for the call after the unlock.
  if (!mayShowChats()) return;
  inBackground("Following the first invitation", checkIfFirstInstallAndLinkClicked());
  const link = globalState.clickedLink;
  // A business link isn't taken up here, though the check for a first install has been started by
  // then.
  if (link && kindOfLink(link) === "business") return;
  inBackground("Following a link", checkIfAnyIntentReceived());
}
