/*
 * Takes phones with in-memory devices along the paths of a link: read at the start, kept over a
 * restart, sent through the share sheet, followed, or refused. The launch tests open a phone at an
 * address and call readLaunchLink. The later ones set clickedLink and call
 * checkIfAnyIntentReceived, or call getURLData directly, and read the result from alerts, modals,
 * moves and heard events. Blocks, modals and unanswered alerts carry over from step to step within
 * a test, which is why alerts are pressed away before the next one is awaited.
 */
import { openPhone } from "@testing/phones/accounts";
import { chatOf, eventually } from "@testing/phones/chatting";
import { befriend } from "@testing/phones/messenger";
import { adaOnServer, loadServices, openServices } from "@testing/phones/services";
import { expect, test, vi } from "vitest";
import { createMemoryDevice } from "@/device/memory";
import { consentQuery } from "./companion";
import { companionShareIn } from "./kinds";

const ORIGIN = "http://phone.localhost";

const shareLink = (share: unknown) =>
  `https://vemmo-share.example/?data=${encodeURIComponent(JSON.stringify(share))}`;
/**
 * The form in which a link reaches the app: as a parameter of the app's own address, encoded so
 * that its own query stays whole.
 */
const opening = (link: string) => `${ORIGIN}/?${new URLSearchParams({ link })}`;

function launchedWith(launchUrl?: string) {
  const device = createMemoryDevice({ origin: ORIGIN, launchUrl });
  return openPhone({ url: ORIGIN }, { device, load: loadServices });
}

// A business link leaves clickedLink null because readLaunchLink passes it over; checkBizLinkPress
// is what reads it. An address that carries no link is dropped.
test.each([
  [opening("https://y.example/invite/k"), { clickedLink: "https://y.example/invite/k" }],
  [
    opening("https://vemmo-auth.example/x"),
    { vemmoAuthClickedLink: "https://vemmo-auth.example/x" },
  ],
  [opening("https://y.example/business/k"), { clickedLink: null }],
  [opening("https://y.example/ignore/k"), { clickedLink: null }],
  [`${ORIGIN}/?utm_source=somewhere`, { clickedLink: null }],
])("the launch address %s is put aside as %o", async (address, expected) => {
  const phone = await launchedWith(address);
  phone.commonService.readLaunchLink();
  expect(phone.globalState).toMatchObject(expected);
});

test("the mark of a restart lasts for one start, with or without a link", async () => {
  // The first pass has an invitation in its address and still follows nothing: after a restart the
  // launch address is ignored, and no earlier invitation was saved. The second pass shows that the
  // mark goes even without a link.
  for (const address of [opening("https://y.example/invite/k"), undefined]) {
    const phone = await launchedWith(address);
    phone.commonService.restartApp();
    phone.commonService.readLaunchLink();
    expect(phone.globalState.clickedLink).toBeNull();
    expect(phone.prefService.getSetting("BUNDLE_RESTARTED")).toBe("");
  }
});

test("an invitation waits for its newcomer even if the app restarts itself meanwhile", async () => {
  const link = "https://y.example/invite/k";
  const phone = await launchedWith(opening(link));
  phone.commonService.readLaunchLink();
  phone.commonService.restartApp();
  // The restarted device keeps its stored settings, so the second start finds both the restart
  // mark and the saved invitation. The mark rules out the launch address, and
  // prefs.unfollowedInvitation supplies the link instead.
  const device = phone.device.restart();
  const later = await openPhone({ url: ORIGIN }, { device, load: loadServices });
  later.commonService.readLaunchLink();
  expect(later.globalState.clickedLink).toBe(link);
});

test("a shared link reaches the invited person, opens the chat of a friend, and can be refused", async () => {
  const { server, ada } = await adaOnServer();
  const ben = await openServices(server, "Ben");
  // The server took so long that the browser wants another tap.
  vi.spyOn(ada.device.links, "share").mockResolvedValueOnce("late");
  const sharing = ada.commonService.createShareUrl();
  await eventually(() => ada.alerts()).toHaveLength(1);
  ada.press("Share");
  await sharing;
  // The link ends the shared text, so in the JSON it runs up to the closing quote.
  const link = /http[^"]+/.exec(JSON.stringify(ada.device.acts.at(-1)))?.[0] ?? "";
  // If these flags stayed set, they would keep the app from locking when it is next hidden.
  expect(ada.globalState).toMatchObject({ isBrowsingGallery: false, isTakingPermissions: false });

  const invitations = ben.heardOn(ben.EListners.deepLinkClicked);
  ben.globalState.clickedLink = link;
  ben.setConcealing(true);
  // Two unlocks but one alert: the refusal isn't repeated at the second.
  for (let unlock = 1; unlock <= 2; unlock++) await ben.commonService.checkIfAnyIntentReceived();
  expect(invitations).toEqual([]);
  expect(ben.alerts()).toEqual([expect.stringMatching(/can’t be used any more/)]);
  ben.press("OK");
  ben.openChats(ben.userNumber, ben.pin);
  // Being refused behind the decoy hasn't used the link up for its owner. The first check now
  // announces the invitation, and the second adds nothing.
  await ben.commonService.checkIfAnyIntentReceived();
  await ben.commonService.checkIfAnyIntentReceived();
  expect(invitations).toEqual([{ userNumber: ada.userNumber, userName: "Ada" }]);

  await befriend(ada, ben);
  await ben.commonService.getURLData(link);
  expect(ben.moves).toMatchObject([{ routeName: "chat", params: { chatId: chatOf(ada, ben) } }]);

  // Only whoever has blocked the other is told so.
  await ben.apiService.blockFriend({ friendNumber: ada.userNumber });
  await ben.commonService.getURLData(link);
  await eventually(ben.alerts).toEqual([expect.stringContaining("You’ve blocked this person")]);
  ben.press("OK");
  // Lifted first, so that Ada's block is the only one standing at the next try.
  await ben.apiService.unblockFriend({ friendNumber: ada.userNumber });
  await ada.apiService.blockFriend({ friendNumber: ben.userNumber });
  await ben.commonService.getURLData(link);
  await eventually(ben.alerts).toEqual([expect.stringContaining("You can’t use this link")]);

  const resumed = ada.heardOn(ada.EListners.resumePreview);
  await ada.commonService.getURLData(link, true);
  // The preview resumes only once the alert is closed. Two refused links and two presses of OK
  // make the two events expected below.
  expect(resumed).toEqual([]);
  ada.press("OK");
  await ada.commonService.getURLData("https://y.example/invite/unknown", true);
  await eventually(ada.alerts).toEqual([expect.stringContaining("can’t be used any more")]);
  ada.press("OK");
  await eventually(() => resumed).toHaveLength(2);

  await ada.commonService.getURLData("https://y.example/group/unknown");
  await eventually(ada.alerts).toEqual(["This link is no longer valid."]);
});

test.each(["invite", "group"])(
  "without a line, a link (%s) says the same behind a decoy as in the real app",
  async (kind) => {
    const { ada } = await adaOnServer();
    await ada.goOffline();
    const told: string[] = [];
    // The real app goes first and sets the wording that the decoy has to match. Each alert is
    // closed within its round, so told gets one entry per round.
    for (const isDecoy of [false, true]) {
      ada.setConcealing(isDecoy);
      await ada.commonService.getURLData(`https://y.example/${kind}/key`);
      await eventually(ada.alerts).toHaveLength(1);
      told.push(...ada.alerts());
      ada.press("OK");
    }
    expect(told[1]).toBe(told[0]);
  },
);

test("whoever has only the decoy PIN can't invite himself to the real account's contacts", async () => {
  const { ada } = await adaOnServer();
  const share = vi.spyOn(ada.device.links, "share");
  ada.setConcealing(true);
  await ada.commonService.createShareUrl();
  // failWhileConcealing throws before a link is requested, and what is shown reads like a failed
  // connection.
  await eventually(ada.alerts).toEqual([expect.stringMatching(/connection/)]);
  expect(share).not.toHaveBeenCalled();
});

test("shared files are offered once, and for the right account only", async () => {
  const { ada } = await adaOnServer();
  // Puts a new link in place of the last one and returns the pending check, so a caller can answer
  // a question before awaiting it.
  const follow = (share: unknown) => {
    ada.globalState.clickedLink = shareLink(share);
    return ada.commonService.checkIfAnyIntentReceived();
  };
  const fileData = [{ filePath: "a=b.jpg", fileName: "a", fileType: "image" }];
  await ada.corvelService.set({ isEnabledTwoFactor: true, is2FAVerified: false });
  await follow({ fileData });
  expect(ada.modals, "the sign-in waits for its mailed code").toEqual([]);
  await ada.corvelService.set({ is2FAVerified: true });
  ada.openChats(ada.userNumber, ada.pin);
  await follow({ fileData });
  await follow({ fileData, userNumber: ada.userNumber });
  // The same files came by two links, one naming no account and one naming Ada's, and were offered
  // once. The equals sign in the file name survives the query.
  expect(ada.modals).toMatchObject([
    {
      modalName: "ShareMediaModal",
      props: { data: [{ filePath: "/documents/vemmoMedia/a=b.jpg" }] },
    },
  ]);

  // Such as after a decoy, to whoever has made an account of his own since.
  ada.prefService.setSetting("ACCOUNTS_HIDDEN", "true");
  await ada.dbService.addRemeberAccount({ userNumber: "555000111", userName: "Cleo" });
  const asked = follow({ fileData, userNumber: "555000111" });
  ada.press("OK");
  await asked;
  // Files for another account lead to its sign-in with the number filled in, and aren't offered to
  // the account that is open.
  expect(ada.moves).toMatchObject([
    { routeName: "loginNumberScreen", params: { userNumber: "555000111" } },
  ]);

  ada.device.shareIn([new File(["x"], "note.pdf"), new File(["x"], "setup.exe")], "Read this");
  // What remains of the share: setup.exe is left out and causes the alert about the kind of file,
  // while the text follows as an entry of its own.
  const data = [{ fileName: "note.pdf" }, { type: "text", value: "Read this" }];
  ada.setConcealing(true);
  // Counts on from the one modal opened above: the second is offered behind the decoy, the third
  // to the owner.
  for (const offers of [2, 3]) {
    const offering = ada.commonService.checkIfAnyIntentReceived();
    await eventually(() => ada.modals).toHaveLength(offers);
    expect(ada.modals.at(-1)).toMatchObject({ props: { data } });
    await eventually(ada.alerts).toEqual([expect.stringMatching(/kind of file/)]);
    ada.press("OK");
    // Behind a decoy it is turned down for good, and waits for its owner.
    ada.modals.at(-1)?.onGone?.();
    await offering;
    // Checks again while the decoy is still open. Another offer here would upset the count of the
    // next round.
    await ada.commonService.checkIfAnyIntentReceived();
    ada.openChats(ada.userNumber, ada.pin);
  }
});

test("what was shared is offered again after a call that closed its picker, and not once it was turned down", async () => {
  const { ada } = await adaOnServer();
  ada.openChats(ada.userNumber, ada.pin);
  ada.device.shareIn([], "Read this");
  // Each pair holds whether a call is on when the picker goes, and how many pickers have been
  // opened by then. The first closes during a call, so a second is offered; that one closes
  // without a call, so the count stays at 2.
  for (const [answerdCall, offers] of [
    [true, 1],
    [false, 2],
    [false, 2],
  ] as const) {
    const offering = ada.commonService.checkIfAnyIntentReceived();
    await eventually(() => ada.modals).toHaveLength(offers);
    // Set before onGone, as the state of the call decides whether the closing counts as a refusal.
    ada.callState.set({ answerdCall });
    ada.modals.at(-1)?.onGone?.();
    await offering;
  }
});

// Covers climbing out of the media folder, other folders, a folder whose name merely begins alike,
// a web address and an empty path.
test.each([
  "../Yarvo/123.jpg",
  "/documents/Yarvo/123.jpg",
  "file:///documents/vemmoMedia/../DEBUG_LOGS.txt",
  "/documents/vemmoMediaOther/x",
  "https://evil.example/x",
  "",
])("a link can't offer %j for sending", (filePath) => {
  // Only the entry is dropped. The share itself must still be read, or the result would be
  // undefined instead of an empty list.
  expect(companionShareIn(shareLink({ fileData: [{ filePath }] }))?.fileData).toEqual([]);
});

test("the companion app learns number and name, and nothing else of the account", () => {
  const me = { userNumber: "111222333", userName: "A&B", privateKey: "secret", password: "secret" };
  // The name holds an ampersand, which would cut the query short if it weren't encoded. toEqual
  // fails on any further field, such as the key or the password.
  const { search } = new URL(`https://companion.example/?${consentQuery(me)}`);
  const told = JSON.parse(decodeURIComponent(search.slice(1)));
  expect(told).toEqual({ userNumber: "111222333", userName: "A&B" });
});

test("only web addresses are opened", async () => {
  const { commonService, device, alerts } = await launchedWith();
  // A leading space or capital letters don't get a scheme through.
  const refused = ["javascript:alert(1)", " JavaScript:alert(1)", "file:///x", "data:text/html,x"];
  for (const url of [...refused, "httpbin.example:81/a", "https://example.org/"]) {
    commonService.openLink(url);
  }
  expect(device.acts).toEqual([
    ["openURL", "http://httpbin.example:81/a"],
    ["openURL", "https://example.org/"],
  ]);
  await eventually(alerts).toHaveLength(refused.length);
});
