/*
 * Sends events through `routeServerEvent` and checks which ports are reached and what is answered
 * over the link. Lists of chats go straight to `processConversations`. The ports are mocks, put
 * once into the shared `transportPorts` object and reset before each test, so calls are counted
 * per test. Feature flags are instead judged by the access checks that the app itself uses, which
 * shows that a flag has really been stored.
 */
import { FRIEND, ME, OTHER, phone, signInAs, withFreshDatabase } from "@testing/database";
import { expectFaults } from "@testing/faults";
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { checkFeatureAccess, checkIfScreenShotMessageDisabled } from "@/core/corvel/featureAccess";
import { globalState } from "@/core/globalState";
import { callState } from "@/core/state/calls";
import { transportPorts } from "../ports";
import { processConversations } from "./conversations";
import { routeServerEvent } from "./routes";
import { listenSocketEvent } from "./subscriptions";

withFreshDatabase();

const link = { account: ME, sendBare: vi.fn() };
/**
 * Most of these mocks return nothing. That is enough even where the code waits for a port, because
 * `await` and `Promise.all` take plain values, too.
 */
const ports = {
  earlierTurnsEnded: vi.fn(async () => {}),
  chatConfigEventReceived: vi.fn(),
  processConversationListner: vi.fn(),
  processAllMessages: vi.fn(),
  processSpamRequests: vi.fn(),
  processUserFriendsOnLogin: vi.fn(),
  processSyncUserSettings: vi.fn(),
  processChatInit: vi.fn(),
  processGroupInit: vi.fn(),
  syncFriendOnSocketInit: vi.fn(),
  processCall: vi.fn(),
  leaveUnlinkedDevice: vi.fn(),
  removeSpecificDevice: vi.fn(),
  setAndroidScreenSecure: vi.fn(),
};
// The members are replaced on the very object that the handlers import, so a handler that looks up
// its port at the time of the call finds the mock.
Object.assign(transportPorts, ports);
beforeEach(() => void vi.resetAllMocks());

const receive = (eventName: string, payload: unknown) => routeServerEvent(eventName, payload, link);

describe("server events", () => {
  it("go on being served after a malformed one and a handler that throws", () => {
    // `constructor` is sent below but isn't among these names: it is no event, only a name that
    // plain objects inherit.
    expectFaults(/Handling (typing|chatConfig|LOGOUTUSER|specialAccess|GET_TOKEN)/);
    const subscriber = vi.fn();
    listenSocketEvent("chatConfig", subscriber);
    // Only the first `chatConfig` throws. The subscriber must still get that payload, and the
    // second event must reach both as usual.
    ports.chatConfigEventReceived.mockImplementationOnce(() => {
      throw new Error("broken");
    });
    for (const name of ["GET_TOKEN", "typing", "LOGOUTUSER", "specialAccess", "constructor"]) {
      receive(name, null);
    }
    receive("chatConfig", 1);
    receive("chatConfig", 2);

    expect(ports.chatConfigEventReceived.mock.calls).toEqual([[1], [2]]);
    expect(subscriber.mock.calls).toEqual([[1], [2]]);
    // A sign-out without a payload names no device, so it mustn't sign this one out.
    expect(ports.leaveUnlinkedDevice).not.toHaveBeenCalled();
  });

  it("sign out only the device that they name", () => {
    receive("LOGOUTUSER", { deviceUdid: "another" });
    expect(ports.removeSpecificDevice).toHaveBeenCalledWith("another");
    expect(ports.leaveUnlinkedDevice).not.toHaveBeenCalled();

    receive("LOGOUTUSER", { deviceUdid: phone.info.uniqueId });
    expect(ports.leaveUnlinkedDevice).toHaveBeenCalled();
  });

  it("answer a caller with busy during a call", () => {
    // This state outlives the test, so it is put back even if an expectation fails. Otherwise
    // later calls would find the phone busy.
    callState.set({ answerdCall: true });
    onTestFinished(() => {
      callState.set({ answerdCall: false });
    });
    receive("REQUEST", { from: FRIEND, data: { id: "7" } });

    // The answer keeps the caller's id and goes back to the sender, and the call itself never
    // reaches `processCall`.
    expect(link.sendBare.mock.calls).toEqual([
      ["ONCONFIGCHANGE", { id: "7", from: ME, action: "userBusy", to: FRIEND }],
    ]);
    expect(ports.processCall).not.toHaveBeenCalled();
  });
});

describe("feature flags", () => {
  it("switch a feature on and off", () => {
    // The steps build on each other. `perhaps` is no known status and changes nothing, so access
    // stays on only because `global` came just before it. A list without this account switches it
    // off, and one with it switches it on again.
    const steps = [
      [{ status: "restricted", numbers: [FRIEND] }, false],
      [{ status: "global" }, true],
      [{ status: "perhaps" }, true],
      [{ status: "restricted", numbers: [FRIEND, ME] }, true],
      [{ status: "off" }, false],
    ] as const;
    for (const [flag, hasAccess] of steps) {
      receive("specialAccessYarvoStickersV2", flag);
      expect(checkFeatureAccess("yarvoStickers"), flag.status).toBe(hasAccess);
    }
  });

  it("that are about lists heed nothing but a list", () => {
    receive("specialAccessYarvoDisableScreenShotMessage", {
      status: "restricted",
      numbers: [OTHER],
    });
    // `off` isn't a list, so the saved one stays and the other number is still found in it.
    receive("specialAccessYarvoDisableScreenShotMessage", { status: "off" });
    expect(checkIfScreenShotMessageDisabled(OTHER)).toBe(true);

    // Neither a status for all nor a list of others may secure the screen. Only the third flag,
    // which lists this account, does.
    receive("specialAccessScreenShotDisabled", { status: "global" });
    receive("specialAccessScreenShotDisabled", { status: "restricted", numbers: [OTHER] });
    expect(ports.setAndroidScreenSecure).not.toHaveBeenCalled();
    receive("specialAccessScreenShotDisabled", { status: "restricted", numbers: [ME] });
    expect(ports.setAndroidScreenSecure).toHaveBeenCalledWith(false, true);
  });
});

describe("the server's list of chats", () => {
  // Members come as JSON text here, while the group below gives its users as an array. Both forms
  // must be understood.
  const chat = (chatId: string, ...members: string[]) => ({
    chatId,
    chatContainIDs: JSON.stringify(members),
  });

  it("is merged past entries that fail, are malformed or are somebody else's", async () => {
    expectFaults(/broken/);
    const group = { chatId: "g", admins: [FRIEND], users: [ME, FRIEND] };
    const list = [
      chat("a", ME, FRIEND),
      null,
      chat("b", FRIEND, OTHER),
      group,
      chat("c", ME, OTHER),
    ];
    // The first chat fails, yet the group and `c` are still merged, since each entry's failure is
    // caught by itself.
    ports.processChatInit.mockRejectedValueOnce(new Error("broken"));
    await processConversations(list);

    expect(ports.processChatInit.mock.calls.map(([entry]) => entry)).toEqual([list[0], list[4]]);
    expect(ports.processGroupInit.mock.calls.map(([entry]) => entry)).toEqual([group]);
    // `b` is among the ids though it wasn't merged: they are collected before membership is
    // checked. Only the null entry, which has no id, is missing.
    expect(globalState.chatIdsFromServer).toEqual(["a", "b", "g", "c"]);
  });

  it("stops being merged when the account changes", async () => {
    // Merging `a` switches the account. The new one is a member of `b`, but the list was meant for
    // the account before it, so the check ahead of each entry ends the run.
    ports.processChatInit.mockImplementation(() => signInAs(OTHER));
    await processConversations([chat("a", ME, FRIEND), chat("b", ME, OTHER)]);
    expect(ports.processChatInit).toHaveBeenCalledOnce();
  });
});
