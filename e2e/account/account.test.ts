import { expect, test, vi } from "vitest";
import { z } from "zod";
import { openWorld, type Phone, type World } from "../harness";
import { enterPin, frontScreen, PIN, register, seeWrongPin, unlock } from "../steps/accounts";
import { messageRow, openChat, write } from "../steps/chats";
import { whileLater } from "../steps/clocks";
import { addFriend, contactRow, openAda, openContacts, openFriends } from "../steps/friends";
import {
  dismiss,
  openSetting,
  openSettings,
  returnWith,
  setDecoyPin,
  settingsList,
} from "../steps/settings";
import { deviceQuestion } from "../steps/signIn";

const probe = new URL("../probes/account.probe.ts", import.meta.url);
const stored = (phone: Phone) => phone.probe<typeof import("../probes/account.probe")>();
const home = (phone: Phone) => frontScreen(phone, "messages").waitFor();
const field = (phone: Phone, name: string) =>
  phone.page.getByRole("textbox", { name, exact: true }).filter({ visible: true });

async function fillPassword(phone: Phone, password: string): Promise<void> {
  await field(phone, "New password").fill(password);
  await field(phone, "New password again").fill(password);
}

test("a login ID and a password open the account on another phone, and a new password everywhere", async () => {
  const world = await openWorld();
  const [phone, fresh] = await Promise.all([world.phone("phone-a"), world.phone("phone-b")]);
  await register(phone, "Ada");

  await openSetting(phone, "Set up login ID");
  await field(phone, "Login ID").fill("quiet..otter");
  await phone.sees("two dots in a row");
  await field(phone, "Login ID").fill("\u200Equiet.otter");
  await phone.tap("Done");
  // Nobody has asked for this step, so it says its name, and can be skipped, before the PIN too.
  await phone.page.getByRole("heading", { name: "Set a password" }).waitFor();
  await phone.page.getByRole("button", { name: "Skip" }).waitFor();
  await enterPin(phone);
  await fillPassword(phone, "seven herons");
  await phone.tap("Done");
  await dismiss(phone, "Your login ID was saved");
  await dismiss(phone, "Your password was added");
  await home(phone);

  // Whoever has borrowed the open phone can't free the ID for himself.
  await openSetting(phone, "Login ID");
  await phone.page.getByRole("button", { name: "Change login ID" }).click();
  await enterPin(phone);
  await field(phone, "Login ID").waitFor();
  await phone.page.goBack();
  await home(phone);

  await openSetting(phone, "Change password");
  await field(phone, "Current password").fill("a wrong one");
  await fillPassword(phone, "eight herons");
  await phone.tap("Save");
  await dismiss(phone, "That isn’t your current password");
  await field(phone, "Current password").fill("seven herons");
  await phone.cutNetwork();
  await phone.tap("Save");
  await dismiss(phone, "Couldn’t reach the server");
  await phone.restoreNetwork();
  await phone.tap("Save");
  await dismiss(phone, "Your password was changed");
  world.server.expireTokens();
  await phone.restart();
  await unlock(phone);

  await fresh.tap("Log in");
  await fresh.tap("Forgot your Quon?");
  await dismiss(fresh, "This phone doesn’t remember any Quon");
  await fresh.tap("Or use your login ID");
  await field(fresh, "Enter your login ID").fill("Quiet.Otter");
  await fresh.tap("Continue");
  await enterPin(fresh);
  await deviceQuestion(fresh).waitFor();
  await fresh.tap("Confirm");
  await field(fresh, "Enter your password").fill("seven herons");
  await fresh.tap("Continue");
  await dismiss(fresh, "Wrong password");
  await field(fresh, "Enter your password").fill("eight herons");
  await fresh.tap("Continue");
  await home(fresh);
});

test("a password that was added, though the answer was lost, can be given on the same page", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  await register(phone, "Ada");
  await openSetting(phone, "Add password");
  await enterPin(phone);
  await fillPassword(phone, "seven herons");
  phone.expectNetworkErrors();
  await phone.page.route(/users\/changepassword/, async (route) => {
    // Node knows no names under localhost.
    await route.fetch({ url: route.request().url().replace(phone.origin, world.server.url) });
    await route.abort();
  });
  await phone.tap("Save");
  await dismiss(phone, "Couldn’t reach the server");
  await settingsList(phone).getByText("Change password").waitFor({ state: "attached" });
  await phone.tap("Save");
  await dismiss(phone, "Enter your current password");
  await field(phone, "Current password").waitFor();
});

test("friends see a new name and picture, and write on after a change of keys", async () => {
  const { world, ada, ben, adas, bens } = await openFriends({ probe });
  await openChat(ben, "Ada");
  await openSetting(ada, "Ada");
  await field(ada, "Screen name").fill("  Countess  ");
  await ada.tap("Set");
  await settingsList(ada).getByText("Countess").waitFor();
  await openSetting(ada, "Countess");
  await field(ada, "Screen name").fill("Lady Ada");
  await ada.tap("Change picture");
  await ada.page.getByRole("radio", { name: "Avatar 3", exact: true }).check();
  await ada.page
    .getByTestId("modal_ProfileOptionModal")
    .getByRole("button", { name: "Set" })
    .click();
  await ada.page.getByTestId("modal_ProfileOptionModal").waitFor({ state: "detached" });
  // The page goes with a new picture, but not what was typed there.
  await ada.page.getByRole("alertdialog").getByRole("button", { name: "Save" }).click();
  await expect
    .poll(() => stored(ben).friend(adas))
    .toMatchObject({ userAlias: "Lady Ada", hasPicture: true });

  // As if the account had been used on a phone that is gone.
  const { publicKey: before } = await stored(ben).friend(adas);
  const { accounts } = world.server.store;
  accounts.setPublicKey(adas, accounts.get(bens).publicKey);
  await ada.restart();
  await unlock(ada);
  await ada.sees("All done");
  await ada.tap("Continue");
  await home(ada);
  await expect.poll(async () => (await stored(ben).friend(adas)).publicKey).not.toBe(before);
  await write(ben, "Can you read this?");
  await openChat(ada, "Ben");
  await messageRow(ada, "Can you read this?").waitFor();
  await write(ada, "Every word");
  await messageRow(ben, "Every word").waitFor();
});

test("a found phone that has heard of a new PIN takes no old one once its line is cut", async () => {
  const { world, ada, adas } = await openAda();
  const change = { changedPinDT: new Date().toISOString(), changedPinBy: "yarvo" };
  const { accounts, devices, secrets } = world.server.store;
  accounts.update(adas, change);
  devices.oweNewPin({ account: adas, udid: "a laptop" });
  // This phone's PIN is no longer the account's.
  secrets.save(adas, { pin: secrets.hashOf(adas, "password") ?? "" });
  await ada.restart();
  await ada.sees("Your PIN was changed");
  await ada.cutNetwork();
  await ada.kill();
  await ada.start();
  await ada.sees("Your PIN was changed");
  await enterPin(ada);
  await dismiss(ada, "Couldn’t reach the server");
  await ada.sees("Your PIN was changed");
});

test("what somebody writes with a former PIN waits for the new one, though he sets the clock back", async () => {
  const { world, ada, ben, adas } = await openFriends();
  await openChat(ada, "Ben");
  await ada.cutNetwork();
  const { accounts, devices, tokens } = world.server.store;
  accounts.update(adas, { changedPinDT: new Date().toISOString(), changedPinBy: "yarvo" });
  devices.oweNewPin({ account: adas, udid: "a laptop" });
  tokens.outdate(adas);
  await whileLater(ada, -120, () => write(ada, "Send money"));
  await ada.restoreNetwork();
  await ada.sees("Your PIN was changed");
  await vi.waitFor(() => expect(devices.isConnected(adas)).toBe(true), { timeout: 20_000 });
  await openChat(ben, "Ada");
  await write(ben, "Who is this?");
  expect(await messageRow(ben, "Send money").count()).toBe(0);
  await enterPin(ada);
  await messageRow(ben, "Send money").waitFor();
});

/** From the profile to the question for the PIN. */
async function openDeletion(phone: Phone): Promise<void> {
  await phone.tap("Delete account");
  const page = frontScreen(phone, "TerminateAccount");
  await page.getByRole("button", { name: "Delete account" }).click();
  await phone.page.getByRole("dialog").getByRole("button", { name: "Delete account" }).click();
  await phone.tap("Confirm");
}

/** What the server still has of the account itself. Friends keep their own records of it. */
function serverTraces({ server }: World, number: string): string[] {
  const owned = [
    ["inbox", "account"],
    ["secrets", "account"],
    ["backups", "account"],
    ["devices", "account"],
    ["tokens", "account"],
    ["contacts", "owner"],
    ["files", "owner"],
  ];
  return owned.flatMap(([table, owner]) =>
    server.store.db
      .all(z.unknown(), `SELECT * FROM ${table} WHERE ${owner} = ?`, number)
      .map((row) => `${table} ${JSON.stringify(row)}`),
  );
}

test("a deleted account leaves nothing on its phone, and only its number on the server", async () => {
  const { world, ada, ben, adas, bens } = await openFriends({ probe });
  await openChat(ben, "Ada");
  await write(ben, "A secret for Ada");
  await openChat(ada, "Ben");
  await messageRow(ada, "A secret for Ada").waitFor();
  await frontScreen(ada, "chat").getByRole("button", { name: /^Back/ }).click();

  const eva = await world.phone("phone-c");
  await register(eva, "Eva");
  await addFriend(eva, { name: "Ada", number: adas }, { askBack: false });
  await openContacts(eva);
  await contactRow(eva, { name: "Ada", number: adas }).click();
  const profile = frontScreen(eva, "chatViewDetails");
  await profile.getByRole("button", { name: "Chat", exact: true }).waitFor();

  await openSetting(ada, "Ada");
  await openDeletion(ada);
  await enterPin(ada, [...PIN].reverse().join(""));
  await seeWrongPin(ada, "Wrong PIN. 2 tries left.");
  await enterPin(ada);
  await frontScreen(ada, "initSelectionPage").waitFor();
  await ben.noLongerSees("A secret for Ada");
  await profile.getByText("This profile can’t be shown").waitFor();

  await expect.poll(() => stored(ada).tracesOf([adas, bens, "secret for Ada"])).toEqual([]);
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 11 * 60_000 });
  world.server.store.sweep();
  vi.useRealTimers();
  expect(serverTraces(world, adas)).toEqual([]);
  expect(world.server.store.accounts.get(adas)).toMatchObject({ publicKey: "", loginId: null });
});

test("under the decoy PIN the account's pages fail as without a network, and change nothing", async () => {
  const DECOY = "1112";
  const world = await openWorld();
  const phone = await world.phone("phone-a", { theme: "light" });
  const number = await register(phone, "Ada");
  await openSettings(phone);
  await phone.page.getByRole("switch", { name: "Do not disturb" }).click();
  await phone.tap("Confirm");
  await phone.page.getByRole("switch", { name: "Do not disturb", checked: true }).waitFor();
  await setDecoyPin(phone, DECOY);
  await returnWith(phone, DECOY);

  // The settings show nothing that is set, so the home screen mustn't either.
  await phone.page.getByTestId("tab_messages").click();
  await phone.noLongerSees("Do not disturb");
  // Whoever cuts the line sees what the real app would say.
  await phone.cutNetwork();
  await phone.sees("Connecting...");
  await phone.restoreNetwork();
  await phone.noLongerSees("Connecting...");
  await openSettings(phone);
  await phone.page.getByRole("switch", { name: "Don’t ask for PIN" }).click();
  await enterPin(phone, DECOY);
  await phone.page.getByText("7 days").click();
  await phone.sees("Applies from the next time Yarvo starts.");
  await phone.page.getByTestId("tab_messages").click();
  // A button that does nothing would give the decoy away.
  await phone.page.getByRole("button", { name: "New group" }).first().click();
  await field(phone, "Group name").fill("Walkers");
  await phone.tap("Next");
  const newGroup = phone.page.getByTestId("modal_CreateGroupModal");
  await newGroup.getByRole("button", { name: "Add contact" }).click();
  await phone.tap("Invite by link");
  await dismiss(phone, "Couldn’t reach the server");

  const leave = () => phone.page.locator('[data-position="front"]').getByTestId("back").click();
  await openSetting(phone, "Add password");
  // Nobody can try out the real PIN where the decoy passes for it.
  await enterPin(phone);
  await seeWrongPin(phone);
  await enterPin(phone, DECOY);
  await fillPassword(phone, "seven herons");
  await phone.tap("Save");
  await dismiss(phone, "Couldn’t reach the server");
  await leave();
  await openSetting(phone, "Two-step verification");
  await enterPin(phone, DECOY);
  await field(phone, "Email address").fill("eve@example.org");
  await phone.tap("Next");
  await dismiss(phone, "Couldn’t reach the server");
  await leave();
  await openSetting(phone, "Ada");
  await field(phone, "Screen name").fill("Eve");
  await phone.tap("Set");
  await dismiss(phone, "Couldn’t reach the server");
  await openDeletion(phone);
  await dismiss(phone, "You need to be online");
  expect(world.server.store.accounts.get(number)).toMatchObject({
    state: "active",
    profile: { userName: "Ada", isPsdChange: false, twoStepEmail: "" },
  });
  await expect(world.server.lastMailedCode()).rejects.toThrow();
});
