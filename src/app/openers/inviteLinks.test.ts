/*
 * Lets one phone follow the links and codes that another one makes, with both signed in to the
 * same test server. `invitation` sets up the pair and hands back what the cases look at: the cards
 * that Ben was shown and the types of the rows in a phone's copy of the chat. The cases differ in
 * what comes between the link and its outcome, such as a lock, a sign-in, a restart or a lost
 * answer. What reaches a phone later is polled, while what must be stored before a card appears is
 * read once after it. The last case loads `./links` instead, and follows a link to a sign-in.
 */
import { watchOutputs } from "@testing/outputs";
import { makeCurrent, ok } from "@testing/phones/accounts";
import { openMessenger, openServer } from "@testing/phones/messenger";
import { dropRequests, signInOn } from "@testing/phones/signIn";
import { expect, onTestFinished, test, vi } from "vitest";
import type { InviteCardProps } from "@/contacts/invite/inviteCard";
import { typed } from "@/core/typed";
import { createChatID } from "@/wire/chatId";

/** Ben follows Ada's links. */
async function invitation() {
  const server = await openServer();
  const ada = await openMessenger(server, "Ada");
  // What `load` spreads here can be called on `ben`, as `listenForInvitations` is below. A case
  // that needs a function of another module has to add that module here.
  const ben = await openMessenger(server, "Ben", {
    load: async () => ({
      ...(await import("./inviteLinks")),
      ...(await import("@/core/appLock")),
      ...(await watchOutputs()),
      ...(await import("@/services/links/intents")),
      ...(await import("@/services/links/invitations")),
      ...(await import("@/services/links/launch")),
      ...(await import("@/services/session/signOut")),
      ...(await import("@/account/login/flow/SignIn")),
      ...(await import("@/account/register/registration")),
    }),
  });
  // This has to come before a link is followed, since an event without a listener is lost.
  ben.listenForInvitations();
  const cards: InviteCardProps[] = [];
  ben.subscribeTo(ben.EListners.modalUpdates, ({ props }) => {
    // Closing a card sends no props, so a closed card stays in this list and a repeated close adds
    // nothing.
    if (props) cards.push(props as InviteCardProps);
  });
  // Made from both numbers, so that one id finds the chat on either phone.
  const chatId = createChatID(ada.userNumber, ben.userNumber);
  // Gives an empty list while there is no row, which is how the cases see that nothing was added.
  const rowsOf = async (phone: typeof ada) =>
    (await phone.dbService.getConversationsFirstChunk(chatId)).data.map(({ type }) => type);
  return { server, ada, ben, cards, chatId, rowsOf };
}

type Invited = Awaited<ReturnType<typeof invitation>>["ben"];

/**
 * The restart further down unlocks the chats with this same PIN, so the two must change together.
 */
async function signUp(phone: Invited): Promise<void> {
  const userNumber = await phone.reserveNumber();
  await phone.createRegistration()({ userNumber, userName: "Eve", pin: typed("2580") });
}

// The contact and Ben's banner are stored before the card is sent. Once the card is there, his row
// can be read without polling, but Ada's comes by way of the server.
test("a link from outside adds the contact at once, with a banner on each side", async () => {
  const { ada, ben, cards, rowsOf } = await invitation();
  await ben.getURLData(await ok(ada.apiService.createShareURL()));
  await expect
    .poll(() => cards)
    .toMatchObject([{ isFromQrScreen: false, params: { userName: "Ada" } }]);
  expect(await rowsOf(ben)).toEqual(["sentYouInvitationLink"]);
  await expect.poll(() => rowsOf(ada)).toEqual(["addedByInviteLink"]);
});

// Calls the server directly in place of `getURLData`, so none of the steps that greet the inviter
// run on Ben's phone. What Ada learns can't depend on them.
test("the link's owner hears of the new contact though the app that followed it was closed at once", async () => {
  const { ada, ben } = await invitation();
  const link = await ok(ada.apiService.createShareURL());
  // The key is the last part of the link's path.
  await ok(ben.apiService.getShareURLData(link.split("/").at(-1) ?? ""));
  await ok(ben.apiService.addFriendFromLink({ friendNumber: ada.userNumber }));
  await expect
    .poll(() => ada.dbService.getFriendByNumber(ben.userNumber))
    .toMatchObject({ isInMyContacts: true, imHisFriend: true });
});

test("who leaves the app before the answer finds the new contact after the unlock", async () => {
  const { ada, ben, cards } = await invitation();
  // Taken before the spy is in place. A call through `apiService` from inside the mock would be
  // counted as a further question, and the list below would have three results.
  const { getUserReferral } = ben.apiService;
  const asking = vi.spyOn(ben.apiService, "getUserReferral").mockImplementationOnce((number) => {
    ben.setPinLockShown(true);
    return getUserReferral(number);
  });
  await ben.getURLData(await ok(ada.apiService.createShareURL()));
  // Two questions: one for who it is, and one for how the two stand.
  await expect
    .poll(() => asking.mock.settledResults.map(({ type }) => type))
    .toEqual(["fulfilled", "fulfilled"]);
  // With both answers in, what still holds the card back is the wait for the unlock in
  // `followInvitation`.
  expect(cards).toEqual([]);
  ben.setPinLockShown(false);
  await expect.poll(() => cards).toMatchObject([{ params: { userName: "Ada" } }]);
});

// Just the last case adds at once. In the others the app was out of view or the unlock came late,
// so the card asks and no row may exist yet.
test.each([
  { once: "the app was left there", isLeft: true, rows: [] },
  { once: "the app was opened by it, and left", isLeft: true, rows: [], isReferral: true },
  { once: "the app was left before it had started", wasLeft: true, rows: [] },
  { once: "the app stayed in view for long", isLong: true, rows: [] },
  { once: "the PIN came at once", rows: ["sentYouInvitationLink"] },
])(
  "a link that waited at the lock, where $once, adds $rows",
  async ({ isLeft = false, isLong = false, wasLeft = false, rows, isReferral }) => {
    const { ada, ben, cards, rowsOf } = await invitation();
    ben.setPinLockShown(true);
    const link = await ok(ada.apiService.createShareURL());
    // Ends with "active", so that the app is in view again when the lock goes away.
    const leave = () => {
      for (const state of ["background", "active"] as const) ben.device.setAppState(state);
    };
    // The link comes in by one of three ways: as a bare key from the store, as the address that
    // started the app, or as a link opened while it runs.
    if (isReferral) {
      const key = link.split("/").at(-1);
      vi.spyOn(ben.device.links, "getPlayStoreReferral").mockReturnValue(key);
      ben.readLaunchLink();
    } else if (wasLeft) {
      // The app is left before the launch link is read, so this departure has to count although no
      // link was known yet.
      leave();
      vi.spyOn(ben.device.links, "getInitialURL").mockReturnValue(link);
      ben.readLaunchLink();
    } else await ben.handleOpenedLink(link);
    if (isLeft) leave();
    // Moves the clock on by 20 seconds without waiting for them.
    if (isLong) vi.setSystemTime(Date.now() + 20_000);
    // Registered before the checks, so that the clock is set right even if one of them fails.
    onTestFinished(() => void vi.useRealTimers());
    ben.setPinLockShown(false);
    // Has to follow the unlock, because `followWaitingLink` returns at once while chats may not be
    // shown.
    ben.followWaitingLink();
    // On the card `isFromQrScreen` means that it asks. No expected rows gives true, and one
    // expected row gives false.
    await expect.poll(() => cards).toMatchObject([{ isFromQrScreen: rows.length === 0 }]);
    expect(await rowsOf(ben)).toEqual(rows);
  },
);

// The link comes while nobody is signed in. Whether it asks depends on who signs in next and on
// whether the app was left or closed in between.
test.each([
  { who: "an account that was signed out here", leaves: "stays at", isAsked: false },
  { who: "an account that was signed out here", leaves: "leaves", isAsked: true },
  { who: "an account that was signed out here", leaves: "closes", isAsked: true },
  { who: "a newcomer", leaves: "leaves", isAsked: false },
  { who: "an account of another phone", leaves: "leaves", isAsked: true },
])(
  "a link that waited for the sign-in of $who, where somebody $leaves the start page, asks first: $isAsked",
  async ({ who, leaves, isAsked }) => {
    const { ada, ben, server } = await invitation();
    const cleo = await openMessenger(server, "Cleo");
    await ben.signoutProcess();
    await ben.handleOpenedLink(await ok(ada.apiService.createShareURL()));
    if (leaves === "leaves") {
      for (const state of ["background", "active"] as const) ben.device.setAppState(state);
    }
    ben.device.setConnected(false);
    const phone = leaves === "closes" ? await ben.restart() : ben;
    phone.device.setConnected(true);
    // A restart loses the subscription made in `invitation`, and the link has to be read anew.
    // Without a restart `phone` is `ben`, who still has both.
    if (phone !== ben) {
      phone.listenForInvitations();
      phone.readLaunchLink();
    }
    // The list from `invitation` hears Ben's first run alone, so this one listens on whichever
    // phone goes on.
    const cards = phone.heardOn(phone.EListners.modalUpdates);
    await phone.apiService.setAPIInstance();
    if (who === "a newcomer") await signUp(phone);
    else if (who === "an account of another phone") await signInOn(phone, cleo);
    else await makeCurrent(phone, phone);
    phone.followWaitingLink();
    const card = { modalName: "ReqMsgPopup", props: { isFromQrScreen: isAsked } };
    await expect.poll(() => cards).toMatchObject([card]);
    const { isInMyContacts } = (await phone.dbService.getFriendByNumber(ada.userNumber)) ?? {};
    // A missing record counts as no contact. For `isAsked: true` this expects false, as nothing is
    // added before the answer; otherwise the contact is stored before the card appears.
    expect(Boolean(isInMyContacts)).toBe(!isAsked);
  },
);

// Each case loses the answer to another step of following: who the link belongs to, how the two
// stand, and the adding itself.
test.each([
  { lost: "GET users/linkinfo?key={key}", leadsTo: { modalName: "ReqMsgPopup" } },
  {
    lost: "GET UserFriend/getuserreferral?friendNumber={ada}",
    leadsTo: { modalName: "ReqMsgPopup" },
  },
  // They are contacts by now. A newcomer's first chat opens behind that caution.
  { lost: "POST userFriend/link", leadsTo: { routeName: "QuonCaution" } },
])(
  "an invitation that waited for a sign-up leads on at the next start after a lost answer to $lost",
  async ({ lost, leadsTo }) => {
    const { ada, ben } = await invitation();
    const link = await ok(ada.apiService.createShareURL());
    const request = lost
      .replace("{key}", link.split("/").at(-1) ?? "")
      .replace("{ada}", ada.userNumber);
    await ben.signoutProcess();
    await ben.handleOpenedLink(link);
    await ben.apiService.setAPIInstance();
    await signUp(ben);
    // Put in place after the sign-up, so that the loss hits the following of the link.
    const mend = dropRequests(request, "back");
    ben.followWaitingLink();
    await expect.poll(ben.alerts).toHaveLength(1);
    mend();

    // The sign-up gave Ben a new number, and the restarted phone needs it to open the chats.
    const { userNumber } = ben.corvelService.get();
    const phone = await ben.restart();
    phone.listenForInvitations();
    phone.readLaunchLink();
    phone.openChats(userNumber ?? "", typed("2580"));
    phone.followWaitingLink();
    // Two of the cases lead to a card and one to a screen, so both lists are searched.
    const heard = () => [...phone.modals, ...phone.moves];
    await expect.poll(heard).toContainEqual(expect.objectContaining(leadsTo));
    await expect.poll(phone.prefs.unfollowedInvitation.get).toBe("");
  },
);

test("a scanned code asks first, and two taps add once", async () => {
  const { ada, ben, cards, chatId, rowsOf } = await invitation();
  await ben.getURLData(await ok(ada.apiService.createQRLink()), true);
  await expect.poll(() => cards).toMatchObject([{ isFromQrScreen: true }]);
  // Until the question is answered there is no chat, not even an empty one.
  expect(await ben.dbService.getConversationsbyId(chatId)).toBeFalsy();

  // The one card is listed twice, so its `onPress` runs twice. The second run finds the question
  // answered and does no more than close the card.
  for (const card of [...cards, ...cards]) card.onPress({ status: "OK", data: { openChat: true } });
  await expect.poll(() => rowsOf(ada)).toEqual(["addedByQRCode"]);
  expect(await rowsOf(ben)).toEqual(["sentYouQRCode"]);
});

test("a line that drops while a scanned code is followed is told, and the code leads on after that", async () => {
  const { ada, ben, cards, rowsOf } = await invitation();
  const resumed = ben.heardOn(ben.EListners.resumePreview);
  const link = await ok(ada.apiService.createQRLink());
  // Loses the answer to `request` during `step`, waits for the alert, and mends the line before
  // the alert is acknowledged.
  async function expectToBeTold(request: string, step: () => unknown): Promise<void> {
    const mend = dropRequests(request, "back");
    await step();
    await expect.poll(ben.alerts).toHaveLength(1);
    mend();
    // Emptied before the tap, so that the event counted below is the one that acknowledging
    // brings.
    resumed.length = 0;
    ben.press("OK");
    await expect.poll(() => resumed).toHaveLength(1);
  }

  const lookup = `GET UserFriend/getuserreferral?friendNumber=${ada.userNumber}`;
  await expectToBeTold(lookup, () => ben.getURLData(link, true));
  await ben.getURLData(link, true);
  await expect.poll(() => cards).toHaveLength(1);
  await expectToBeTold("POST userFriend/link", () =>
    cards[0]?.onPress({ status: "OK", data: { openChat: true } }),
  );
  // Only the answer was lost: to the server they are contacts by now.
  await ben.getURLData(link, true);
  expect(ben.moves).toMatchObject([{ routeName: "chat" }]);
  expect(await ben.dbService.getFriendByNumber(ada.userNumber)).toMatchObject({
    isInMyContacts: true,
    userName: "Ada",
  });
  // One banner, though the code was followed three times and the adding was tried before.
  expect(await rowsOf(ben)).toEqual(["sentYouQRCode"]);
  await expect.poll(() => rowsOf(ada)).toEqual(["addedByQRCode"]);
});

test("a link that leads to a sign-in is followed on a fresh page if an account has left this one", async () => {
  const phone = await openMessenger(await openServer(), "Ada", {
    load: async () => ({
      ...(await import("./links")),
      ...(await import("@/account/login/startPage")),
      ...(await import("@/services/session/signOut")),
      ...(await watchOutputs()),
    }),
  });
  const { device, prefs, moves } = phone;
  const link = "https://vemmo-share.example/?data=%7B%7D";
  // Never settles, as a page that is being replaced wouldn't, so whatever awaits the restart goes
  // no further.
  const restarting = vi.spyOn(device.screen, "restart").mockReturnValue(new Promise(() => {}));
  phone.listenForLinks();
  await phone.signoutProcess();
  // Drops the moves of the sign-out, so that the list shows what the link alone brings about.
  moves.length = 0;
  device.followLink(link);
  await expect.poll(() => restarting.mock.calls).toHaveLength(1);
  // This page moves nowhere. The link is left in `BEGINNING`, where the next page finds it.
  expect([moves, prefs.BEGINNING.get()]).toEqual([[], { address: link }]);

  // The next page begins so.
  await phone.returnToStartPage();
  await expect
    .poll(() => moves)
    .toMatchObject([{ routeName: "initSelectionPage" }, { routeName: "loginNumberScreen" }]);
});
