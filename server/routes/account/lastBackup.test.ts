import { startTestServer, type TestServer } from "@testing/network/server";
import { eventually } from "@testing/raw/adaAndBob";
import { openRawDevice, signUpRaw } from "@testing/raw/rawApi";
import { openRawSocket } from "@testing/raw/rawSocket";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { MOVE_AHEAD } from "@/wire/socket/moving";

const patience = vi.hoisted(() => ({ ms: 60_000 }));
vi.mock("@/wire/socket/moving", async (load) => ({
  ...(await load<typeof import("@/wire/socket/moving")>()),
  get LAST_BACKUP_MS() {
    return patience.ms;
  },
}));

let server: TestServer;
beforeAll(async () => {
  server = await startTestServer({ limits: { lastBackups: 3 } });
});
afterAll(() => server.stop());

/** Her phone is here, and backup is on. `asked` has what acknowledges each request to store the rest. */
async function adaAndNextPhone() {
  const ada = await signUpRaw(server);
  server.store.backups.save(ada.number, { isEnabled: true });
  const earlier = await openRawSocket(server, ada);
  const { socket, settle, close } = await openRawSocket(server, ada);
  onTestFinished(close);
  const asked: ((isAllStored?: boolean) => void)[] = [];
  socket.on(MOVE_AHEAD, (_: unknown, answer: () => void) => asked.push(answer));
  const next = await openRawDevice(server);
  const byPin = { userNumber: ada.number, pin: ada.pin };
  const isStillIn = async () => (await ada.ask("GET users")).status === "ok";
  return { next, byPin, password: ada.password, asked, settle, isStillIn, earlier, close };
}

test("an account moves once its last phone has backed up", async () => {
  const { next, byPin, password, asked, isStillIn } = await adaAndNextPhone();
  expect(await next.read("POST users/login", byPin, "loginStatus")).toBe("device_change");
  const entering = next.ask("POST users/confirmlogin", byPin);
  await eventually(() => asked.length).toBe(2);
  // A phone that had the account before renews its last session in the background.
  const stored = { userNumber: byPin.userNumber, password, deviceUdid: next.udid };
  const renewing = next.ask("POST transporter/ntksync", stored);
  await eventually(() => asked.length).toBe(3);
  expect(await isStillIn()).toBe(true);
  for (const answer of asked) answer();
  expect([(await entering).status, (await renewing).status]).toEqual(["ok", "ok"]);
  expect(await isStillIn()).toBe(false);
});

test("a phone that never answers keeps nobody out", async () => {
  const { next, byPin, asked } = await adaAndNextPhone();
  patience.ms = 50;
  onTestFinished(() => {
    patience.ms = 60_000;
  });
  expect((await next.ask("POST users/confirmlogin", byPin)).status).toBe("ok");
  expect(asked).toHaveLength(1);
});

test("a stranger sets off no backup, whoever asks by the PIN only a few, and each move one", async () => {
  const { next, byPin, asked, settle } = await adaAndNextPhone();
  await next.ask("POST users/login", { ...byPin, pin: "0".repeat(64) });
  await settle();
  expect(asked).toHaveLength(0);
  for (let times = 0; times < 5; times++) {
    await next.ask("POST users/login", byPin);
    // Half way in, he may turn back each time.
    server.store.devices.setRole({ account: byPin.userNumber, udid: next.udid }, "candidate");
  }
  await settle();
  expect(asked).toHaveLength(3);
  const entering = next.ask("POST users/confirmlogin", byPin);
  await eventually(() => asked.length).toBe(4);
  for (const answer of asked) answer();
  expect((await entering).status).toBe("ok");
});

test("a line that the phone has left behind doesn't answer for it", async () => {
  const { next, byPin, asked, isStillIn, earlier, settle } = await adaAndNextPhone();
  const entering = next.ask("POST users/confirmlogin", byPin);
  await eventually(() => asked.length).toBe(1);
  earlier.close();
  await settle();
  expect(await isStillIn()).toBe(true);
  asked[0]?.();
  expect((await entering).status).toBe("ok");
});

type Scene = Awaited<ReturnType<typeof adaAndNextPhone>>;

test.each<[string, string, (scene: Scene) => unknown]>([
  ["says that all is stored", "true", ({ asked }) => asked[0]?.(true)],
  ["says that there is more", "false", ({ asked }) => asked[0]?.(false)],
  ["has an earlier release, which doesn't say", "false", ({ asked }) => asked[0]?.()],
  ["loses its line", "false", ({ close }) => close()],
])("ahead of an erasure, the last phone %s", async (_, isAllStored, answer) => {
  const scene = await adaAndNextPhone();
  const { next, byPin, asked, isStillIn } = scene;
  // Without a backup, that phone may still have nothing to lose.
  server.store.backups.save(byPin.userNumber, { isEnabled: false });
  const asking = next.read("POST users/login", { ...byPin, clearData: true }, "isAllStored");
  await eventually(() => asked.length).toBe(1);
  answer(scene);
  expect(await asking).toBe(isAllStored);
  expect(await isStillIn()).toBe(true);
});
