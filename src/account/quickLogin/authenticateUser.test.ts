import { ok } from "@testing/accounts";
import { eventually } from "@testing/chatting";
import { adaSignedIn, openOtherPhone, type SignInPhone, signInOn } from "@testing/signIn";
import { expect, test } from "vitest";

type Setup = Awaited<ReturnType<typeof adaSignedIn>>;

async function quickLogin(phone: SignInPhone): Promise<void> {
  const remembered = await phone.dbService.getRememberAccount(phone.userNumber);
  await phone.authenticateUser({ ...remembered });
}

async function useElsewhere({ server, ada }: Setup): Promise<SignInPhone> {
  const other = await openOtherPhone(server);
  await signInOn(other, ada);
  return other;
}

const PIN_PAGE = { routeName: "loginNumberScreen", params: { deviceChange: true } };
const START_PAGE = { routeName: "initSelectionPage", params: { lastLoggedInUser: {} } };

test.each<[string, (setup: Setup) => unknown, object, RegExp?]>([
  [
    "the password was blanked",
    ({ ada }) => ada.dbService.updateRememberedAccountPassword(ada.userNumber),
    PIN_PAGE,
  ],
  ["another device holds the account", useElsewhere, PIN_PAGE],
  [
    "the password was changed elsewhere",
    async (setup) => {
      const other = await useElsewhere(setup);
      await ok(other.apiService.changePassword({ Password: "a".repeat(64) }));
    },
    PIN_PAGE,
  ],
  [
    "a lockout runs",
    async ({ ada }) => {
      for (let count = 0; count < 4; count++) await ada.dbService.addLockedAccount(ada);
    },
    START_PAGE,
    /Too many wrong tries/,
  ],
  [
    "the account is gone",
    ({ server, ada }) => server.store.closeAccount(ada.userNumber),
    { routeName: "loginNumberScreen" },
    /no longer exists/,
  ],
  [
    "the account is blocked",
    ({ server, ada }) => server.store.accounts.setBlocked(ada.userNumber, true),
    { routeName: "accessDenied" },
  ],
  ["there is no network", ({ ada }) => ada.line.cut(), START_PAGE, /Check your connection/],
])("a quick login signs nobody in and leads on when %s", async (_, arrange, move, alert) => {
  const setup = await adaSignedIn();
  const { ada } = setup;
  await ada.signOut(true);
  await arrange(setup);
  await quickLogin(ada);

  expect(ada.lastMove()).toMatchObject(move);
  expect(ada.globalState.currentUser).toBeFalsy();
  if (move === START_PAGE) expect(ada.globalState.isSwitchingAccount).toBe(false);
  if (alert) await eventually(() => ada.alerts().join()).toMatch(alert);
});

test("it ends on the PIN check, which a restart doesn't get round", async () => {
  const { ada } = await adaSignedIn();
  await ada.corvelService.set({ digitPin: [...ada.pin] });
  await ada.signOut(true);
  await quickLogin(ada);
  expect(ada.lastMove()).toMatchObject({ routeName: "verifyPin" });

  const restarted = await ada.restart();
  expect(restarted.corvelService.get()).toMatchObject({
    digitPin: null,
    privateKey: ada.privateKey,
  });
  expect(await restarted.checkPin(ada.pin, "signIn")).toEqual({ kind: "accepted" });
  expect(restarted.lastMove()).toMatchObject({ routeName: "messages" });
  expect(await restarted.handlePinCallback(ada.pin)).toEqual({ isAccepted: true });
});

test("it never puts an outdated key back on the server", async () => {
  const setup = await adaSignedIn();
  const { server, ada } = setup;
  await ada.signOut(true);
  await (await useElsewhere(setup)).signOut(false);
  await quickLogin(ada);

  const { publicKey } = server.store.accounts.get(ada.userNumber);
  expect(publicKey).not.toBe(ada.publicKey);
  expect(ada.corvelService.get().publicKey).toBe(publicKey);
});
