/** What the phone and the server both keep is the same on both, however late an answer comes. */
import { watchOutputs } from "@testing/outputs";
import { holdAnswer } from "@testing/phones/answers";
import { eventually } from "@testing/phones/chatting";
import { befriend, openServer } from "@testing/phones/messenger";
import { load, openGuardedWith } from "@testing/phones/security";
import { expect, test, vi } from "vitest";
import { EYarvoBackupNetwork } from "@/wire/enums";

/**
 * The modules are imported when this function is called and not when the test file loads, which
 * leaves the moment to openGuardedWith. All exports end up in one object, in which a later
 * module's export would replace an earlier one of the same name.
 */
const loadMore = async () => ({
  ...(await load()),
  ...(await watchOutputs()),
  ...(await import("./devices")),
  ...(await import("./serverCopy")),
  ...(await import("@/backup/keys/serverSettings")),
  ...(await import("@/backup/keys/storedBlobs")),
  ...(await import("@/backup/settings")),
  ...(await import("@/contacts/qr/ownLink")),
  ...(await import("@/core/prefs")),
  ...(await import("@/devicelink/removal")),
  ...(await import("@/messaging/control/friends/resync")),
  ...(await import("@/messaging/friends/lookup")),
  ...(await import("@/messaging/keys/rotation")),
  ...(await import("@/services/contacts")),
  ...(await import("@/services/contacts/saveContact")),
  ...(await import("@/settings/profile/saveName")),
  ...(await import("@/settings/tab/actions")),
});

/**
 * Ada and Ben are friends on one server, and Ada's backup keys are already stored with the
 * password "old", so that the change to "new" in the keys' case can be told from the start.
 */
async function openScene() {
  const server = await openServer();
  const ada = await openGuardedWith(server, loadMore);
  const ben = await openGuardedWith(server, loadMore, "Ben");
  await befriend(ada, ben);
  const blobs = { password: "old", phrase: "phrase" };
  await ada.uploadBackupKeys(ada.userNumber, blobs);
  return { server, ada, ben, account: server.store.accounts, blobs };
}
type Scene = Awaited<ReturnType<typeof openScene>>;

/**
 * One thing that is kept twice. While the answer that `ask` waits for is held back, `change`
 * alters the thing; afterwards `here`, read from the phone, must match `there`, read from the
 * server. `prepare` runs before the server is read for the first time.
 */
interface Kept {
  prepare?(scene: Scene): Promise<unknown>;
  /** Whose answer comes late. */
  question: string;
  ask(scene: Scene): Promise<unknown>;
  change(scene: Scene): Promise<unknown>;
  here(scene: Scene): unknown;
  there(scene: Scene): unknown;
}

const person = {
  here: ({ ada, ben }: Scene) => ada.dbService.getFriendByNumber(ben.userNumber),
  async there({ ada, ben }: Scene) {
    const { data } = await ada.apiService.getUserReferral(ben.userNumber);
    // Object() turns a missing answer into an empty object, so that the four fields come out
    // undefined instead of the destructuring throwing.
    const { userName, isInMyContacts, isBlockedByMe, isBlockedByFriend } = Object(data);
    return { userName, isInMyContacts, isBlockedByMe, isBlockedByFriend };
  },
};
const lookedUp = {
  ...person,
  question: "GET UserFriend/getuserreferral",
  ask: ({ ada, ben }: Scene) => ada.getFriendFromServer(ben.userNumber),
};
const listed = {
  ...person,
  question: "reSyncFriends",
  ask: ({ ada }: Scene) => ada.rebuildFriends(),
};
const ownAccount = {
  question: "GET users",
  ask: ({ ada }: Scene) => ada.followServer(),
};

const block = ({ ada, ben }: Scene) => ada.messagesService.justBlockUser(ben);
const remove = ({ ada, ben }: Scene) =>
  ada.friendsService.removeFriend(ben, { isDelete: true, skipConfirm: true });

/**
 * Leaves out the phone's own entry. In the case of the linked devices `there` takes 1 off the
 * server's count for the same reason: with one linked device both give 1, and 0 once it is
 * removed.
 */
async function othersOf({ dbService, device }: Scene["ada"]) {
  const devices = await dbService.getUserDeviceInfo();
  return devices.filter(({ deviceUdid }) => deviceUdid !== device.info.uniqueId);
}

const KEPT: Record<string, Kept> = {
  "a block, and a look-up": { ...lookedUp, change: block },
  "a block, and the friend list": { ...listed, change: block },
  "a removed contact, and a look-up": { ...lookedUp, change: remove },
  "a contact who is added again, and the removal of all": {
    ...person,
    question: "POST userFriend/unfriendall",
    async ask({ ada }) {
      // Not awaited yet, since the removal first asks the person: "Yes" has to be pressed while it
      // runs, and the press is tried again until the question is there.
      const removing = ada.friendsService.removeAllContacts();
      await eventually(() => ada.press("Yes")).toBeUndefined();
      await removing;
    },
    // Ben is a contact both before and after this, so it is the name "Benny" that makes the
    // server's state differ from the one at the start, as the test demands.
    change: ({ ada, ben }) => ada.saveContact(ben.userNumber, "Benny"),
  },
  "a contact's new name, and a look-up": {
    ...lookedUp,
    change: ({ ada, ben }) => ada.renameContact(ben.userNumber, "Benjamin"),
  },
  "a block by the friend, and a look-up": {
    ...lookedUp,
    async change({ ada, ben }) {
      // The spy still lets the call through. Waiting for it makes sure that the news of the block
      // is on Ada's phone before the older answer arrives; otherwise the order under test wouldn't
      // come about.
      const heard = vi.spyOn(ada.dbService, "noteFriendChange");
      await ben.messagesService.justBlockUser(ada);
      await eventually(() => heard.mock.calls.length).toBeGreaterThan(0);
    },
  },
  "the own name": {
    ...ownAccount,
    change: ({ ada }) => ada.saveName("Countess"),
    here: ({ ada }) => ada.corvelService.get().userName,
    there: ({ ada, account }) => account.get(ada.userNumber).profile.userName,
  },
  "do not disturb": {
    ...ownAccount,
    // Turning this on sets enableMessageNotification to false, so the two readings are of the
    // opposite of what was chosen.
    change: ({ ada }) => ada.setDoNotDisturb(true),
    here: ({ ada }) => ada.corvelService.get().enableMessageNotification,
    there: async ({ ada }) => (await ada.apiService.getUserDetail()).data.enableMessageNotification,
  },
  "the backup's settings": {
    question: "POST Backup/setting",
    ask: ({ ada }) => ada.fetchBackupSettings(),
    change: ({ ada }) => ada.saveBackupSettings({ network: EYarvoBackupNetwork.wifiCellular }),
    here: ({ ada }) => ada.isCellularAllowedForMedia(),
    // Brings the server's choice of network to the same yes or no that isCellularAllowedForMedia
    // gives.
    async there({ ada }) {
      const { network } = Object((await ada.apiService.ybGetSettings()).data);
      return network === EYarvoBackupNetwork.wifiCellular;
    },
  },
  "the backup's keys": {
    question: "POST Backup/recovery",
    ask: ({ ada }) => ada.fetchBackupKeys(ada.userNumber),
    change: ({ ada }) => ada.updateBackupKeyPassword(ada.userNumber, "new"),
    here: async ({ ada }) => (await ada.fetchBackupKeys(ada.userNumber))?.password,
    there: async ({ ada }) => Object((await ada.apiService.ybGetRecovery()).data).cloudPassword,
  },
  "the linked devices": {
    question: "getUserDevices",
    async prepare({ ada }) {
      await ada.openSecondDevice();
      await ada.noteOtherDevices(ada.userNumber);
    },
    ask: ({ ada }) => ada.noteOtherDevices(ada.userNumber),
    async change({ ada }) {
      const [linked] = await othersOf(ada);
      await ada.removeLinkedDevice(linked?.deviceUdid ?? "");
    },
    here: async ({ ada }) => (await othersOf(ada)).length,
    there: async ({ ada }) => (await ada.socketService.getUserDevice(ada.userNumber)).length - 1,
  },
  "the QR code": {
    question: "GET users/qrlink",
    ask: ({ ada }) => ada.obtainLink(),
    change: ({ ada }) => ada.resetLink(),
    here: ({ ada }) => ada.corvelService.get().qrLink,
    there: async ({ ada }) => (await ada.apiService.createQRLink()).data,
  },
};

test.each(Object.entries(KEPT))(
  "%s",
  async (_, { question, prepare, ask, change, here, there }) => {
    const scene = await openScene();
    await prepare?.(scene);
    const before = await there(scene);
    const answer = holdAnswer(scene.ada, question);
    const asking = ask(scene);
    // From here the answer exists but hasn't reached the phone, so it tells of the state before
    // the change that follows. Changing any earlier could put the change into the answer, and
    // nothing would be out of date.
    await answer.isGiven;
    await change(scene);
    answer.letThrough();
    await asking;
    const after = await there(scene);
    // Without this a change that had no effect on the server would pass unnoticed, since both
    // sides would agree on the old state.
    expect(after).not.toEqual(before);
    // A friend's record here has more fields than the four read from the server, so objects need
    // to match only in what the server gives. As typeof null is "object" too, null becomes an
    // empty object.
    const compared = typeof after === "object" ? expect.objectContaining(after ?? {}) : after;
    expect(await here(scene)).toEqual(compared);
  },
);

test("two people who add each other, and then change their keys, at once have one another", async () => {
  const server = await openServer();
  const ada = await openGuardedWith(server, loadMore);
  const ben = await openGuardedWith(server, loadMore, "Ben");
  // The names tell whom a record is about, not who keeps it: `bens` is Ben's record on Ada's
  // phone, `adas` is Ada's on Ben's.
  const known = (phone: typeof ada, other: typeof ada) => () =>
    phone.dbService.getFriendByNumber(other.userNumber);
  const [bens, adas] = [known(ada, ben), known(ben, ada)];
  await Promise.all([ada.saveContact(ben.userNumber, "B"), ben.saveContact(ada.userNumber, "A")]);
  for (const record of [bens, adas]) {
    await eventually(record).toMatchObject({ isInMyContacts: true, imHisFriend: true });
  }

  const before = (await bens())?.secretKey;
  await Promise.all([ada, ben].map(({ initKeyChangeProcessV2 }) => initKeyChangeProcessV2()));
  await eventually(async () => (await bens())?.secretKey === (await adas())?.secretKey).toBe(true);
  // Equal keys would also be found if neither phone had changed anything, so the key must differ
  // from the earlier one as well.
  expect((await bens())?.secretKey).not.toBe(before);
});
