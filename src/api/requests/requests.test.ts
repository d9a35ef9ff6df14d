/*
 * Runs the API operations of a scripted phone against held HTTP requests, which a test answers or
 * fails one by one in the order it chooses. The phone is opened first, with or without an account,
 * and its requests are then found by their index in the order of sending. The tests cover the
 * renewal of the user and device tokens, switches of account in mid-request, queues, deadlines,
 * and what may leave the phone. Much depends on timing, so they advance the timers themselves
 * instead of waiting.
 */
import { type HeldRequest, scriptHttp, settle } from "@testing/network/scriptedHttp";
import { openPhone } from "@testing/phones/accounts";
import { describe, expect, test, vi } from "vitest";
import { typed } from "@/core/typed";

const ADA = "111111111";
const BEN = "222222222";
const TOKEN_PATH = "/v9/api/transporter/ntksync";
const HOURS_35 = 35 * 60 * 60 * 1000;

const fine = (data: unknown = "") => ({ status: "ok", data });
const refused = (data?: unknown) => ({ status: "error", data });

/** The outcome as a value, so that a rejection may come before the test looks at it. */
const outcomeOf = (call: Promise<unknown>) => call.catch((error: unknown) => error);

/**
 * Opens a phone signed in as `account`; an empty string leaves nobody signed in.
 */
async function scriptedPhone(account = ADA) {
  const phone = await openPhone(
    { url: "http://server.test" },
    {
      load: async () => ({
        ...(await import("@/core/events")),
        ...(await import("@/core/channels")),
      }),
    },
  );
  // Changes the record alone. The clients keep the token they were built with, as in the moment
  // between a sign-in and the rebuilding; `switchTo` closes that gap.
  const signIn = async (userNumber: string) => {
    const token = `token of ${userNumber}`;
    phone.corvelService.clear();
    await phone.corvelService.set({
      userNumber,
      password: `digest of ${userNumber}`,
      authToken: token,
      x_access_token: token,
    });
  };
  const switchTo = async (userNumber: string) => {
    await signIn(userNumber);
    await phone.apiService.setAPIInstance();
  };
  if (account) await switchTo(account);
  const requests = scriptHttp();
  // Takes negative indexes too, -1 being the latest request. It throws when there is none, which
  // lets `vi.waitFor` poll for a request still to come.
  const request = (index: number): HeldRequest => {
    const held = requests.at(index);
    if (!held) throw new Error(`There are only ${requests.length} requests`);
    return held;
  };
  return { ...phone, api: phone.apiService, signIn, switchTo, requests, request };
}

describe("the user token", () => {
  test("is renewed once for any number of refused requests, late ones included", async () => {
    const { api, corvelService, requests, request } = await scriptedPhone();
    // The three calls travel on different clients, as the headers of their repeats show: `utoken`,
    // `x-access-token` and `ybtoken`.
    const calls = [api.clearMissedCount(), api.deleteMyCallLogs(), api.ybResetRecovery()];
    await request(0).fail(401);
    await request(1).fail(401);
    // Requests 0 to 2 are the calls and request 3 is the renewal that the first two refusals
    // share. Their repeats make it six.
    await request(3).answer(fine("new"));
    await vi.waitFor(() => expect(requests).toHaveLength(6), 20_000);
    // This refusal concerns the old token and comes after the renewal, so its call is repeated as
    // request 6 with the token already there.
    await request(2).fail(401);

    expect(requests.filter(({ path }) => path === TOKEN_PATH)).toHaveLength(1);
    expect(request(4).headers.get("utoken")).toBe("new");
    expect(request(5).headers.get("x-access-token")).toBe("new");
    expect(request(6).headers.get("ybtoken")).toBe("new");
    for (const repeat of requests.slice(4)) await repeat.answer(fine());
    expect(await Promise.all(calls)).toEqual([fine(), fine(), fine()]);
    expect(corvelService.get()).toMatchObject({ authToken: "new", x_access_token: "new" });
  });

  test("isn't renewed again when the repeat is refused too", async () => {
    const { api, requests, request } = await scriptedPhone();
    const outcome = outcomeOf(api.clearMissedCount());
    await request(0).fail(401);
    await request(1).answer(fine("new"));
    await vi.waitFor(() => request(2), 20_000);
    await request(2).fail(401);
    expect(await outcome).toMatchObject({ reason: "http", status: 401 });
    // The call, the renewal and one repeat. Another renewal after the second 401 could go round
    // for ever.
    expect(requests).toHaveLength(3);
  });

  test("stays as it was when the renewal is refused", async () => {
    const { api, corvelService, requests, request } = await scriptedPhone();
    const outcome = outcomeOf(api.ybPost("/api/Backup/status"));
    await request(0).fail(401);
    await request(1).answer(refused("Wrong password"));
    // The caller gets the 401 of its own request, not the server's words about the renewal, and
    // nothing is repeated.
    expect(await outcome).toMatchObject({ status: 401, message: "yarvobackup_auth_failed" });
    expect(corvelService.get().authToken).toBe(`token of ${ADA}`);
    expect(requests).toHaveLength(2);
  });

  test("isn't said to have ended where the server can't be reached for another", async () => {
    const { api, request } = await scriptedPhone();
    const outcome = outcomeOf(api.getUserDetail());
    await request(0).fail(401);
    await request(1).fail(503);
    // A 503 says nothing about the session. Status 0 instead of 401 keeps callers from taking it
    // for ended.
    expect(await outcome).toMatchObject({ reason: "not-renewed", status: 0 });
  });

  test("is renewed for a request that then names the password of that moment", async () => {
    const { api, corvelService, request } = await scriptedPhone();
    void outcomeOf(api.ybResetRecovery());
    await request(0).fail(401);
    // The password changes while the renewal is under way. The body must therefore be made anew
    // for the repeat: one kept from the first attempt would name the old digest.
    await corvelService.set({ password: "digest of the new PIN" });
    await request(1).answer(fine("new"));
    await vi.waitFor(() => request(2), 20_000);
    expect(request(2).body).toEqual({ CurrentPassword: "digest of the new PIN" });
  });

  test("is renewed for nothing but the logout once that is on its way", async () => {
    const { api, requests, request } = await scriptedPhone();
    const refusedFirst = outcomeOf(api.clearMissedCount());
    const logout = outcomeOf(api.logoutUser());
    // With the logout on its way, this 401 brings no renewal, and neither does asking for a token
    // outright: the count stays at two.
    await request(0).fail(401);
    expect(await refusedFirst).toMatchObject({ reason: "not-renewed" });
    await expect(api.getAuthToken(true)).rejects.toMatchObject({ reason: "signed-out" });
    expect(requests).toHaveLength(2);

    // The logout may still renew for itself: request 2 fetches the token and request 3 repeats it.
    await request(1).fail(401);
    await request(2).answer(fine("new"));
    await request(3).answer(fine());
    expect(await logout).toEqual(fine());
  });

  test.each([
    { date: (now: number) => String(now - 1), asks: 1 },
    { date: (now: number) => String(now), asks: 0 },
    { date: () => "", asks: 0 },
    { date: () => "soon", asks: 0 },
  ])("is renewed unasked only once its date has passed (%#)", async ({ date, asks }) => {
    // The date must lie strictly in the past: one millisecond ago asks, this very moment doesn't.
    // An empty or unreadable date counts as not passed. The second case needs a clock that stands
    // still between setting the date and asking.
    const { api, corvelService, requests } = await scriptedPhone();
    await corvelService.set({ authTokenRefreshDate: date(Date.now()) });
    const current = api.getAuthToken();
    // Only the first case has a request to answer; in the others the token comes without one.
    await requests[0]?.answer(fine("new"));
    await current;
    expect(requests).toHaveLength(asks);
  });

  test("waits a moment for a sign-in, and gives up without one", async () => {
    const { api, signIn, requests, request } = await scriptedPhone("");
    const alone = outcomeOf(api.getAuthToken(true));
    await vi.advanceTimersByTimeAsync(1500);
    expect(await alone).toMatchObject({ reason: "signed-out" });
    expect(requests).toEqual([]);

    // Asked while nobody is signed in. The sign-in falls into the waiting time, so the renewal
    // goes out in Ada's name instead of failing.
    void outcomeOf(api.getAuthToken(true));
    await signIn(ADA);
    await vi.advanceTimersByTimeAsync(1500);
    expect(request(0).body).toMatchObject({ userNumber: ADA });
  });
});

// Calls every operation with an empty object and collects the paths that received the account's
// password. The list must match exactly, so an operation that starts to send the password without
// the owner's PIN fails here until somebody has judged it.
test("no operation opens a way into the account for whoever merely holds the open phone", async () => {
  const { api, admitOwner, globalState, requests } = await scriptedPhone();
  globalState.currentUser = ADA;
  // Taken out because they aren't requests: clearing the clients, for one, would make the
  // operations after it fail unsent.
  const { setAPIInstance, clearAPIInstance, refreshBaseUrls, ...operations } = api;
  /** Where the account's password goes, without which the server opens none. */
  async function provenTo(): Promise<string[]> {
    // Empties the shared array in place, so that each round counts its own requests alone.
    requests.length = 0;
    for (const operation of Object.values(operations)) {
      // The async wrapper turns an immediate throw into a rejection, so one operation that
      // dislikes `{}` doesn't end the loop.
      void outcomeOf((async () => Reflect.apply(operation, api, [{}]))());
    }
    await settle();
    // `Object` makes an empty object of a missing body, which can then be looked into.
    const proven = requests.filter(({ body }) => Object(body).CurrentPassword !== undefined);
    return proven.map(({ path }) => path);
  }
  // These open none: the phone sends them by itself, or for a PIN that the server has just judged.
  expect(await provenTo()).toEqual([
    "/v9/api/settings/keychange",
    "/v9/api/users/deactive",
    "/v9/api/users/reversepin",
    "/v9/api/UserFriend/unfreind",
    "/v9/api/UserFriend/block",
    "/v9/api/users/updatedevice",
    "/api/device/changedevice",
    "/api/generate/aws",
    "/api/Backup/recovery/update",
    "/api/Backup/recovery",
    "/api/Backup/setting/save",
    "/v9/api/userFriend/unfriendall",
    "/api/Backup/reset",
  ]);
  // Switching the passkey question off needs the owner: the same call is turned down before
  // `admitOwner` and sent after it.
  const giveUpPassword = () => outcomeOf(api.updateUser({ askPassKey: false }));
  expect(await giveUpPassword()).toMatchObject({ message: expect.stringContaining("its PIN") });
  admitOwner(ADA, typed("2580"));
  void giveUpPassword();
  await settle();
  expect(requests.at(-1)).toMatchObject({ path: "/v9/api/users", body: { askPassKey: false } });
  expect((await provenTo()).length).toBeGreaterThan(10);
});

test("while a sign-in is still being saved, requests carry its token already", async () => {
  const { api, signIn, request } = await scriptedPhone("");
  // Builds clients with an empty token first. `signIn` doesn't rebuild them, so the request has to
  // notice the account in the record and do it itself.
  await api.setAPIInstance();
  await signIn(ADA);
  void outcomeOf(api.ybGetSettings());
  await settle();
  expect(request(0).headers.get("ybtoken")).toBe(`token of ${ADA}`);
});

describe("after a switch of accounts", () => {
  test("the old account's refused request isn't repeated as the new one's", async () => {
    const { api, switchTo, requests, request } = await scriptedPhone();
    const outcome = outcomeOf(api.logoutUser());
    await switchTo(BEN);
    // Repeating now would take the client from its slot, which is Ben's by this time, and log him
    // out.
    await request(0).fail(401);
    expect(await outcome).toMatchObject({ cause: { reason: "account-changed" } });
    expect(requests).toHaveLength(1);
  });

  test("a token that arrives late isn't stored, nor handed to the new account", async () => {
    const { api, corvelService, switchTo, request } = await scriptedPhone();
    const outcome = outcomeOf(api.getAuthToken(true));
    await switchTo(BEN);
    // Ben's request must be one of his own. If he joined the renewal still pending for Ada, he
    // would receive her token.
    const bens = api.nodeAuth(corvelService.get());
    await request(0).answer(fine("late token of Ada"));
    await request(1).answer(fine("new token of Ben"));
    expect(await outcome).toMatchObject({ reason: "account-changed" });
    expect(await bens).toMatchObject({ auth: "new token of Ben" });
    // Neither token has reached the record: Ada's came too late, and `nodeAuth` hands its token to
    // the caller without storing it.
    expect(corvelService.get().authToken).toBe(`token of ${BEN}`);
  });

  test("the old account's clients carry nothing but its own logout", async () => {
    const { api, signIn, requests, request } = await scriptedPhone();
    // Only the record changes here, so the slots still hold Ada's clients. The update is turned
    // down before sending, while the logout has to go out with her token to end her session.
    await signIn(BEN);
    await expect(api.updateUser({ userName: "Ben" })).rejects.toThrow(/account changed/);
    void outcomeOf(api.logoutUser());
    expect(requests).toHaveLength(1);
    expect(request(0).headers.get("utoken")).toBe(`token of ${ADA}`);
  });

  test("nobody goes on with an answer to the old account, or with its failure", async () => {
    const { api, switchTo, request } = await scriptedPhone();
    // One call succeeds and the other fails with 500, yet both report the switch: either outcome
    // would otherwise be taken for Ben's.
    const outcomes = [api.clearMissedCount(), api.deleteMyCallLogs()].map(outcomeOf);
    await switchTo(BEN);
    await request(0).answer(fine());
    await request(1).fail(500);
    for (const outcome of outcomes) {
      expect(await outcome).toMatchObject({ reason: "account-changed" });
    }
  });

  test("what the old account queued is never sent", async () => {
    const { api, switchTo, requests, request } = await scriptedPhone();
    void outcomeOf(api.udpateDnd(true));
    // Queued behind the first choice. Its value differs from Ben's, so that it would show up in
    // the bodies as `false` if it were sent.
    const waiting = outcomeOf(api.udpateDnd(false));
    await switchTo(BEN);
    void outcomeOf(api.udpateDnd(true));
    await request(0).answer(refused(""));
    expect(await waiting).toMatchObject({ reason: "account-changed" });
    expect(requests.map(({ body }) => body)).toEqual([{ IsEnable: true }, { IsEnable: true }]);
  });
});

describe("queues", () => {
  test("look-ups leave a few at a time, and neither a dead one nor a failure holds up the others", async () => {
    const { api, requests, request } = await scriptedPhone();
    const numbers = ["1", "2", "3", "4", "5", "6"];
    const outcomes = numbers.map((number) => outcomeOf(api.getUserReferral(number)));
    // Five of the six leave at once. The failure of request 1 frees a place for the sixth number,
    // which becomes request 5, while request 0 is never answered and holds up nobody but itself.
    expect(requests).toHaveLength(5);
    await request(1).fail(500);
    await request(4).answer(refused({ statusCode: "friend_deleted" }));
    await request(5).answer(refused({ statusCode: "friend_deleted" }));
    expect(await Promise.all([outcomes[1], outcomes[4], outcomes[5]])).toMatchObject([
      { reason: "http", status: 500 },
      refused({ statusCode: "friend_deleted" }),
      refused({ statusCode: "friend_deleted" }),
    ]);
  });

  test("do not disturb is switched on the server in the order of the choices", async () => {
    const { api, requests, request } = await scriptedPhone();
    for (const isOn of [true, false]) void outcomeOf(api.udpateDnd(!isOn));
    // The second choice waits for the first answer. Sent together, the two could arrive in the
    // wrong order and leave the server with the older choice.
    expect(requests).toHaveLength(1);
    await request(0).answer(fine());
    expect(requests.map(({ body }) => body)).toEqual([{ IsEnable: false }, { IsEnable: true }]);
  });

  test("device updates keep a second's distance, after failures too", async () => {
    const { api, requests, request } = await scriptedPhone();
    const update = (deviceToken: string) =>
      outcomeOf(
        api.updateUserDevicesInfo({
          deviceToken,
          altPushToken: "",
          VoipToken: "",
          deviceChannel: "android",
          deviceModel: "",
          osVersion: "",
          appVersion: "",
        }),
      );
    void update("first");
    await request(0).fail(500);
    await vi.advanceTimersByTimeAsync(500);
    void update("second");
    // 500 + 499 = 999 ms after the failure nothing has left yet; the next millisecond completes
    // the second.
    await vi.advanceTimersByTimeAsync(499);
    expect(requests).toHaveLength(1);
    await vi.advanceTimersByTimeAsync(1);
    expect(request(1).body).toMatchObject({ deviceToken: "second" });
  });
});

test("a server setting that is a number is read as its text, and costs the others nothing", async () => {
  const { api, request } = await scriptedPhone("");
  const settings = api.getSettings();
  await settle();
  // With no device client yet, the token is fetched first, and the settings are request 1.
  await request(0).answer(fine("device token"));
  await request(1).answer(
    fine([
      { itemKey: "build", itemValue: 7 },
      { itemKey: "name", itemValue: "x" },
    ]),
  );
  expect(await settings).toMatchObject({ data: [{ itemValue: "7" }, { itemValue: "x" }] });
});

describe("the device token", () => {
  test("is fetched before the first request, and kept for 35 hours from the asking", async () => {
    const { api, prefService, requests, request } = await scriptedPhone("");
    const askedAt = Date.now();
    void outcomeOf(api.getSettings());
    // The answer takes five seconds, within the ten-second deadline. The stored date still counts
    // from `askedAt`, so a date taken on arrival would be 5000 ms too late.
    await vi.advanceTimersByTimeAsync(5000);
    await request(0).answer(fine("device token"));
    expect(request(1).headers.get("Authorization")).toBe("Bearer device token");
    expect(prefService.getSetting("UNAUTH_TOKEN_REFRESH_DATE")).toBe(String(askedAt + HOURS_35));

    // Drops the user's clients but not the stored device token. The clients are rebuilt from it
    // without a third request, and `getUserDetail` still finds none to travel on.
    api.clearAPIInstance();
    await api.getUnAuthToken();
    expect(requests).toHaveLength(2);
    await expect(api.getUserDetail()).rejects.toMatchObject({ reason: "not-sent" });
  });

  test("is asked for again after a pause, five times at most", async () => {
    const { api, requests, request } = await scriptedPhone("");
    const outcome = outcomeOf(api.getUnAuthToken());
    for (let attempt = 1; attempt <= 6; attempt++) {
      await request(-1).answer(refused({ statusCode: "busy" }));
      // The repeat comes only after the pause of 1000 ms, so the count equals the attempt at this
      // point. The sixth failure waits too and is then thrown: one request and five repeats.
      expect(requests).toHaveLength(attempt);
      await vi.advanceTimersByTimeAsync(1000);
    }
    expect(await outcome).toMatchObject({ reason: "refused" });
    expect(requests).toHaveLength(6);
  });

  test("is withheld from a blocked device, which is shown why", async () => {
    const { api, listenLocalEvent, EListners, prefService, request } = await scriptedPhone("");
    const navigated = vi.fn();
    listenLocalEvent(EListners.navigationListner, navigated);
    const outcome = outcomeOf(api.getUnAuthToken());
    await request(0).answer(refused({ statusCode: "device_blocked" }));
    // Rejects without any timer being advanced, so a block is neither paused for nor tried again.
    expect(await outcome).toMatchObject({ reason: "refused" });
    expect(navigated.mock.calls).toEqual([[{ type: "reset", routeName: "deviceBlocked" }]]);
    expect(prefService.getSetting("UNAUTH_TOKEN")).toBe("");
  });
});

describe("a request", () => {
  test.each([
    { why: "a refusal", body: refused({ statusCode: "no" }), reason: "refused" },
    { why: "a refusal without data", body: refused(), reason: "refused" },
    { why: "a network's sign-in page", body: "<html>", reason: "network" },
    { why: "data of another shape", body: fine({ link: 1 }), reason: "malformed" },
  ])("that is answered with $why doesn't count as done", async ({ body, reason }) => {
    // `resetQRLink` has to reject in each case, since its callers take resolving for done. A
    // refusal without data still counts as one, with an empty refusal in its error.
    const { api, request } = await scriptedPhone();
    const outcome = outcomeOf(api.resetQRLink());
    await request(0).answer(body);
    expect(await outcome).toMatchObject({ reason });
  });

  test("ends after ten seconds without an answer", async () => {
    const { api } = await scriptedPhone();
    const outcome = outcomeOf(api.getAllFriends());
    await vi.advanceTimersByTimeAsync(10_000);
    expect(await outcome).toMatchObject({ reason: "timeout", status: 0 });
  });

  test("that sends a message's file may creep along", async () => {
    const { api, request } = await scriptedPhone();
    const following = { signal: new AbortController().signal, onProgress() {} };
    const sent = api.uploadMediaFile(new Blob(["photo"]), { message: "m", attempt: 1 }, following);
    // Ten minutes, sixty times the usual deadline: the upload must bring a longer one of its own.
    await vi.advanceTimersByTimeAsync(600_000);
    await request(0).answer(fine("address"));
    expect(await outcomeOf(sent)).toEqual(fine("address"));
  });

  test("for the heartbeat succeeds on 200 alone", async () => {
    const { api, request } = await scriptedPhone();
    const outcome = outcomeOf(api.checkHeartBeat());
    // 204 lies within the range that `send` accepts, so the heartbeat has to judge the status by
    // itself.
    await request(0).fail(204);
    expect(await outcome).toMatchObject({ status: 204 });
  });

  test("carries no key, PIN digits, backup setting or message text", async () => {
    const { api, request } = await scriptedPhone();
    const message = { created: "1", type: "image", content: "hi", mediaHash: "k", vemmoMeta: "k" };
    // Typed as a bare `object`, so that the compiler lets through fields that an update may not
    // carry. They have to be left out when the request is made.
    const wholeRecord: object = {
      userName: "Ada",
      privateKey: "k",
      digitPin: ["2", "5", "8", "0"],
      yb_isEnabled: true,
    };
    void outcomeOf(api.updateUser(wholeRecord));
    void outcomeOf(api.addClientLog(message, "MESSAGE_DECRYPTION", "failed"));
    await settle();
    // Compared exactly, so any further field fails the test. The log line below keeps just
    // `created` and `type` of the message.
    expect(request(0).body).toEqual({ userName: "Ada" });
    expect(request(1).body).toMatchObject({ metaData: '{"created":"1","type":"image"}' });
  });
});
