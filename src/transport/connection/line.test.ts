/*
 * Runs two befriended phones against a real server and spoils the network between them, to pin
 * down when a connection must be given up and when it must stand. Each test builds its own pair
 * with `twoFriends`, then swallows or slows a phone's line, or points `globalState.apiUrls.socket`
 * elsewhere before connecting anew. The outcome is read from `socketState`, from the sentences
 * shown through `flash`, and from what the server has stored or logged.
 */
import { once } from "node:events";
import { type AddressInfo, createServer, type Socket } from "node:net";
import type { Settings } from "@server/settings";
import { openProxy } from "@testing/network/proxy";
import { type Messenger, openFriends, openServer } from "@testing/phones/messenger";
import { startStopwatch } from "@testing/stopwatch";
import { expect, onTestFinished, test, vi } from "vitest";

const NOTE = "UPDATE_USER_REAL_TIMEINFO";
/** 1.6 Mbit/s. */
const CHEAP_LINE = 200_000;
/** 100 kbit/s, where there is next to no network. */
const POOR_LINE = 12_500;

/**
 * `limits` is handed on as the same object, not a copy, so a test that keeps it can change a limit
 * while the server runs. `noticeKb` is overwritten in the caller's object too.
 */
async function twoFriends(limits: Settings["limits"] = {}) {
  // A picture stands for whatever is large.
  limits.noticeKb = 512;
  const server = await openServer({ limits });
  const load = async () => ({
    flash: vi.spyOn(await import("@/core/alerts"), "showMessage"),
    globalState: (await import("@/core/globalState")).globalState,
  });
  const { ada, ben } = await openFriends(server, { load });
  const sendPicture = (kilobytes: number) => {
    const data = { base64Image: "x".repeat(kilobytes * 1024) };
    const note = { type: "PROFILE_IMAGE", to: ben.userNumber, data };
    // The long deadline leaves it to the connection, not to the question, to fail first on a dead
    // or slow line.
    return ada.socketService.askServer(NOTE, note, { deadlineMs: 100_000 });
  };
  return { server, ada, ben, sendPicture };
}

/**
 * Counts every change of state, not just losses, so subscribe once the phone is connected and the
 * setup is done.
 */
function dropsOf({ socketState }: Messenger) {
  const drops = vi.fn();
  socketState.subscribe(drops);
  return drops;
}

/** It takes calls and never answers. */
async function openSilentServer() {
  const silent = createServer();
  // Port 0 lets the system pick a free one, which `address()` can tell only after "listening".
  await once(silent.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void silent.close());
  const { port } = silent.address() as AddressInfo;
  return { silent, url: `http://127.0.0.1:${port}` };
}

test("both ends notice a dead line in under 15 s, and a phone that waits for an answer sooner", async () => {
  const { server, ada, ben, sendPicture } = await twoFriends();
  const [adaDrops, benDrops] = [dropsOf(ada), dropsOf(ben)];
  for (const { line } of [ada, ben]) line.swallow("both");
  const seconds = startStopwatch();
  await expect(sendPicture(1)).rejects.toThrow("The connection ended");
  expect(seconds()).toBeLessThan(9);

  const haveAllNoticed = () =>
    [adaDrops, benDrops].every(({ mock }) => mock.calls.length > 0) &&
    [ada, ben].every(({ userNumber }) => !server.store.devices.isConnected(userNumber));
  // Polls for far longer than the 15 s allowed, so that a late notice fails on the measured time
  // below.
  await expect.poll(haveAllNoticed, { timeout: 60_000 }).toBe(true);
  expect(seconds()).toBeLessThan(15);
});

test("a handshake that is given up is hung up: a browser would start no other beside it", async () => {
  const { ada } = await twoFriends();
  const { silent, url } = await openSilentServer();
  // `InitSocket` would otherwise share the standing connection and never look at the new address.
  ada.transport.disconnectSocket();
  ada.globalState.apiUrls.socket = url;
  // The expectation is attached before the hang-up, or the rejection would come with nobody
  // handling it.
  const connecting = expect(ada.transport.InitSocket()).rejects.toThrow();
  const [handshake]: Socket[] = await once(silent, "connection");
  // An unread socket never reports its end, and so would never count as closed.
  handshake?.resume();
  ada.transport.closeSocket();
  await connecting;
  await expect.poll(() => handshake?.closed).toBe(true);
});

test("behind a proxy that swallows WebSockets the phone polls, until that line breaks", async () => {
  const { server, ada } = await twoFriends();
  ada.transport.disconnectSocket();
  ada.globalState.apiUrls.socket = await openProxy(server.url, { webSockets: "swallowed" });
  await expect(ada.transport.InitSocket()).rejects.toThrow("the line is dead");
  // Nothing here asks again: the retry that `recoverFrom` scheduled, 1.25 to 3.75 s later, gets
  // through.
  await expect.poll(() => ada.socketState.get(), { timeout: 30_000 }).toBe("connected");
  await ada.transport.reconnect();

  const { silent, url } = await openSilentServer();
  ada.globalState.apiUrls.socket = url;
  // Listens before the restart, so that the first call can't be missed.
  const asked = once(silent, "connection").then(([socket]) => once(socket, "data"));
  await server.restart();
  expect(String(await asked)).toContain("transport=websocket");
});

test("a phone whose network has no more room says so, and gets in once there is some", async () => {
  const limits: Settings["limits"] = {};
  const { server, ada } = await twoFriends(limits);
  // Ben's connection already fills the one place, so Ada is refused when she returns.
  limits.socketsByAddress = 1;
  await expect(ada.transport.reconnect()).rejects.toThrow("network_full");
  expect(ada.socketState.get()).toBe("turnedAway");
  expect(ada.flash.mock.lastCall?.[0]).toContain("Too many phones use this network");
  expect(server.logged.splice(0)).toEqual([expect.stringContaining("SOCKETS_BY_ADDRESS")]);
  limits.socketsByAddress = 10;
  await expect.poll(() => ada.socketState.get()).toBe("connected");
});

test("a slow line stands through more than 15 s of backlog, in one frame or many, either way", async () => {
  const { server, ada, ben, sendPicture } = await twoFriends();
  const { accounts, contacts } = server.store;
  // 17 pictures of 195,000 letters make 3.3 MB, which takes over 16 s at 200,000 bytes a second.
  // Ada is the 18th friend in the list.
  const others = Array.from({ length: 17 }, (_, index) => String(300_000_000 + index));
  for (const number of others) {
    accounts.create(number, "key", { thumbBase64: "x".repeat(195_000) });
    contacts.befriend(ben.userNumber, number, "Friend");
    contacts.befriend(number, ben.userNumber, "Ben");
  }
  // The server tells of new friends once, and that would take its share of the line.
  await ben.dbService.updateFriendsOnSocket();
  const known = async () => (await ben.dbService.getAllFriendsNumbers(ben.userNumber)).length;
  await expect.poll(known, { timeout: 30_000 }).toBeGreaterThan(others.length);
  const drops = [dropsOf(ada), dropsOf(ben)];
  for (const { line } of [ada, ben]) line.slowTo(CHEAP_LINE);
  const download = ben.socketService.askServer(
    "reSyncFriends",
    { pageNumber: 1 },
    { deadlineMs: 100_000 },
  );
  const uploads = Promise.all(Array.from({ length: 6 }, () => sendPicture(400)));

  expect(await download).toHaveProperty("items.length", 18);
  expect(await uploads).toMatchObject(Array(6).fill({ status: "ok" }));
  for (const drop of drops) expect(drop).not.toHaveBeenCalled();
});

test("on a line on which a picture takes half a minute, a phone takes it in and doesn't hang up", async () => {
  const { ben, sendPicture } = await twoFriends();
  const drops = dropsOf(ben);
  ben.line.slowTo(POOR_LINE);
  const before = ben.line.bytesReceived();
  await sendPicture(200);
  const arrived = () => ben.line.bytesReceived() - before;
  // Ada's answer doesn't wait for Ben's slow line, so his bytes are counted. 260,000 of them take
  // about 21 s at 12,500 a second.
  await expect.poll(arrived, { timeout: 60_000 }).toBeGreaterThan(260_000);
  await ben.socketService.askServer("UPDATE_SENT_STATUS", {}, { deadlineMs: 20_000 });
  expect(drops).not.toHaveBeenCalled();
});

test("what is too large for the line, or finds no room, is said once, and the line stands", async () => {
  const { ada, ben, sendPicture } = await twoFriends({ waitingKbFromFriend: 50 });
  await ben.goOffline();
  const drops = dropsOf(ada);
  // Sent one after the other, so the sentences come in a fixed order. A refusal is an answer too
  // and doesn't reject.
  for (const kilobytes of [1000, 60, 1, 1]) await sendPicture(kilobytes);
  expect(ada.flash.mock.calls.map(([sentence]) => sentence)).toEqual([
    "That is too large to send.",
    expect.stringContaining("still undelivered"),
  ]);
  expect(drops).not.toHaveBeenCalled();
});
