/*
 * Checks when an opened link is followed at once, when it is kept in global state, and when a
 * question has to be answered first. The first test sends the same five links through
 * handleOpenedLink in one state of the app after another, and compares the names of those put
 * aside. The second follows links to other accounts and counts the moves after each answer. Each
 * state builds on the one before it, so the steps of a test can't be reordered freely.
 */
import { eventually } from "@testing/phones/chatting";
import { openMessenger, openServer } from "@testing/phones/messenger";
import { loadServices } from "@testing/phones/services";
import { expect, test, vi } from "vitest";

const FILES = { fileData: [{ filePath: "a.jpg", fileName: "a", fileType: "image" }] };
const LINKS = {
  invitation: "https://y.example/invite/key",
  business: "https://y.example/business/key",
  files: `https://vemmo-share.example/?data=${encodeURIComponent(JSON.stringify(FILES))}`,
  consent: "https://vemmo-auth.example/x",
  restore: "https://y.example/?restoreBackup=%2Flibrary",
};

async function openedByLinks() {
  const phone = await openMessenger(await openServer(), "Ada", {
    load: async () => ({
      ...(await loadServices()),
      ...(await import("@/core/appLock")),
      ...(await import("@/core/engines/backup")),
    }),
  });
  const { globalState, modals } = phone;
  const backup = await phone.backupEngine.load();
  // Mocked as well as watched, so following the restore link starts no real restore.
  const offerRestore = vi.spyOn(backup, "offerRestoreFrom").mockResolvedValue();
  const followed = [
    vi.spyOn(phone.apiService, "getShareURLData"),
    vi.spyOn(phone.apiService, "getBizLinkInfo"),
    offerRestore,
  ];

  // Reads the fields right after the call, without awaiting it. That works because
  // handleOpenedLink stores a link before its first await, and a link that is followed has to be
  // taken out again just as early.
  async function isPutAside(link: string): Promise<boolean> {
    for (const spy of followed) spy.mockClear();
    modals.length = 0;
    void phone.commonService.handleOpenedLink(link);
    if (globalState.clickedLink || globalState.vemmoAuthClickedLink) {
      Object.assign(globalState, { clickedLink: null, vemmoAuthClickedLink: "" });
      return true;
    }
    // Following shows as either one modal or one spied call. Waiting for that one keeps a late
    // effect from being counted for the next link.
    const steps = () => modals.length + followed.flatMap((spy) => spy.mock.calls).length;
    await eventually(steps).toBe(1);
    return false;
  }

  /** The links that wait, as the app stands. Each of the others has been followed. */
  async function waiting(): Promise<string[]> {
    const names: string[] = [];
    // One link at a time, since they share the modals, the spies and the global fields.
    for (const [name, link] of Object.entries(LINKS)) if (await isPutAside(link)) names.push(name);
    return names;
  }
  return { phone, waiting, offerRestore };
}

test("a link is followed at once if the app is open, and otherwise waits", async () => {
  const { phone, waiting, offerRestore } = await openedByLinks();
  const { globalState, setPinLockShown, setConcealing } = phone;
  const all = Object.keys(LINKS);
  const allButBusiness = all.filter((name) => name !== "business");
  expect(await waiting(), "while an account's start is under way").toEqual(all);
  globalState.currentRoute = "messages";
  expect(await waiting(), "with the chats on screen").toEqual([]);
  // The restore link is the last in LINKS, so no later mockClear has wiped this call. It also
  // shows that %2Flibrary arrives decoded.
  expect(offerRestore).toHaveBeenCalledWith("/library");

  setPinLockShown(true);
  expect(await waiting(), "behind the lock").toEqual(all);
  // Set while the lock is still up, so the app doesn't stand open as the real one in between.
  setConcealing(true);
  setPinLockShown(false);
  expect(await waiting(), "under a decoy PIN").toEqual(allButBusiness);
  phone.openChats(phone.userNumber, phone.pin);
  await phone.corvelService.set({ isEnabledTwoFactor: true, is2FAVerified: false });
  expect(await waiting(), "owing a mailed code").toEqual(all);

  globalState.currentUser = null;
  setPinLockShown(false);
  phone.moves.length = 0;
  expect(await waiting(), "with nobody signed in").toEqual(allButBusiness);
  // The files link both waits and leads to the sign-in. The array must match in length too, so a
  // second move by another link would fail here.
  expect(phone.moves, "files are for an account").toMatchObject([
    { routeName: "loginNumberScreen" },
  ]);
});

test("no link leads to another account before it was asked whether the linked devices may go", async () => {
  const phone = await openMessenger(await openServer(), "Ada", {
    load: async () => {
      const services = await loadServices();
      const { isSureToLeave } = await import("@/account/dialogs/askToLeave");
      const { provideServicePorts, servicePorts } = await import("@/services/ports");
      // Keeps the other ports and swaps in the real question, so that it turns up among the
      // alerts.
      provideServicePorts({ ...servicePorts, isSureToLeave });
      return services;
    },
  });
  const { commonService, dbService, globalState, alerts, moves, press } = phone;
  globalState.currentRoute = "messages";
  // Only the first number is stored as a remembered account; the second is one this phone doesn't
  // know.
  const [remembered, business] = ["222222222", "333333333"];
  await dbService.addRemeberAccount({ userNumber: remembered, userName: "Work" });
  await dbService.addOrUpdateUserDevice({ deviceUdid: "laptop" });
  const reply = { status: "ok", data: { Quon: business, displayName: "Shop" } } as const;
  vi.spyOn(phone.apiService, "getBizLinkInfo").mockResolvedValue(reply);

  const shareFor = (userNumber: string) =>
    `https://vemmo-share.example/?data=${encodeURIComponent(JSON.stringify({ userNumber }))}`;
  for (const link of [shareFor(remembered), shareFor(business), LINKS.business]) {
    for (const answer of ["Cancel", "Continue"]) {
      moves.length = 0;
      // Not awaited here, because it settles only after the questions below are answered.
      const following = commonService.handleOpenedLink(link);
      if (link !== LINKS.business) {
        await eventually(alerts).toEqual([expect.stringMatching(/Change account/)]);
        press("OK");
      }
      await eventually(alerts).toEqual([expect.stringMatching(/logs out your linked devices/)]);
      expect(moves).toEqual([]);
      press(answer);
      await following;
      expect(moves, link).toHaveLength(answer === "Continue" ? 1 : 0);
    }
  }
});
