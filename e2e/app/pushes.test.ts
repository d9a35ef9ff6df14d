/*
 * These tests play messages and calls to a phone whose app is closed or hidden, and check the
 * notifications it then shows. What Ada does reaches a push service opened for the test,
 * `ben.receive` brings it to Ben's phone, and `ben.shown` gives the notifications as "title:
 * text". A pair has to be registered, befriended and subscribed before his app is closed, which
 * `openPair` sees to. The lists are compared whole, so one notification too many fails a test just
 * as a missing one does.
 */
import { openPushService } from "@testing/network/pushService";
import { expect, onTestFinished, test } from "vitest";
import { erasurePush } from "@/wire/push";
import { openWorld } from "../harness";
import { enterPin, register, unlock } from "../steps/accounts";
import { callScreen, callsOn } from "../steps/calls";
import { enterChat, leaveChat, messageField, messageRow, openChat, write } from "../steps/chats";
import { addFriend, contactRow, openContacts } from "../steps/friends";
import { answerGroup, createGroup, mention } from "../steps/groups";
import { openNotifiedPhone } from "../steps/pushes";
import { openSetting, returnWith, setDecoyPin } from "../steps/settings";
import { signOut } from "../steps/signIn";

/** Ada writes and calls; Ben's app is closed. They have a chat if `askBack` has one of them ask to be added. */
async function openPair({ askBack = false } = {}) {
  const service = await openPushService();
  // Registered before anything else can throw, so the service is closed even when the rest of the
  // setup fails.
  onTestFinished(service.close);
  // The service has to be open by now, because its origin goes into the world's settings as a push
  // host.
  const world = await openWorld({
    probe: new URL("../probes/calls.probe.ts", import.meta.url),
    settings: { pushHosts: [service.origin] },
  });
  const [ada, ben] = await Promise.all([
    world.phone("ada", { tone: 440 }),
    openNotifiedPhone(world, "ben", service),
  ]);
  const [adas, bens] = await Promise.all([register(ada, "Ada"), register(ben.phone, "Ben")]);
  // Each side needs the number the other got at registration, hence the wait for both above. Ben's
  // own adding has `askBack` off in any case, so at most one of the two asks.
  await addFriend(ada, { name: "Ben", number: bens }, { askBack });
  await addFriend(ben.phone, { name: "Ada", number: adas }, { askBack: false });
  // The tests close Ben's app soon after this, so his registration for this number must be through
  // before they get the pair.
  await ben.registered(bens);
  return { world, service, ada, ben, bens };
}

test("a closed or hidden app tells of messages, of several at once with one sound, and the tap leads to its chat behind the PIN", async () => {
  const { ada, ben, bens } = await openPair();
  await openSetting(ada, "Chat privacy");
  // The click turns the switch off. That is why the title below is "Ada", while the decoy test
  // leaves the setting alone and expects "Yarvo: New message".
  await ada.page.getByRole("switch", { name: "Hide my name in notifications" }).click();
  await ada.page.getByRole("button", { name: "Back" }).last().click();
  await ben.closeApp();
  // Ben has one of our pages open that shows no messages.
  await ben.phone.openSecondTab("/faq");

  // This is their first message, so the phone hears of the chat only once it has connected.
  await openContacts(ada);
  await contactRow(ada, { name: "Ben", number: bens }).click();
  await ada.tap("Chat");
  await enterChat(ada);
  // With the clock stopped, a slow run can't move the second message out of what counts as "at
  // once" with the first.
  await ben.stopClock();
  await write(ada, "Where are you?");
  await ben.receive();
  expect(await ben.shown()).toEqual(["Ada: New message"]);
  await write(ada, "We have begun");
  await ben.receive();
  // Still a single entry: the second message takes the place of the first and makes no sound.
  expect(await ben.shown()).toEqual(["Ada: New message (silent)"]);
  await ben.tap();
  await unlock(ben.phone);
  await enterChat(ben.phone);
  await messageRow(ben.phone, "Where are you?").waitFor();

  // In a group, the next message doesn't hide that he was mentioned.
  await Promise.all([leaveChat(ada), leaveChat(ben.phone)]);
  await createGroup(ada, "Choir", [bens]);
  await openChat(ben.phone, "Choir");
  await answerGroup(ben.phone, "Accept");
  await messageRow(ada, "Ben joined the group").waitFor();
  await ben.closeApp();
  await mention(ada, "Ben");
  await write(ada, `${await messageField(ada).inputValue()}sings`);
  await ben.receive();
  await write(ada, "And I don’t");
  await ben.receive();
  expect(await ben.shown()).toEqual([expect.stringMatching(/^Choir: You were mentioned/)]);
  await ben.tap();
  // At once, the PIN is quicker than the word of the tap.
  await enterPin(ben.phone);
  await enterChat(ben.phone);
  await messageRow(ben.phone, "@Ben sings").waitFor();

  // The same for an app that is merely behind another one.
  await leaveChat(ben.phone);
  await leaveChat(ada);
  await openChat(ada, "Ben");
  await ada.sees("Online");
  await ben.hideApp();
  // Once "Online" is gone for Ada, Ben no longer counts as connected. A message written sooner
  // might reach him over the open connection instead of as a push.
  await ada.noLongerSees("Online");
  await write(ada, "Come in");
  await ben.receive();
  await ben.tapWhileHidden();
  // After this switch is checked, the next `tapWhileHidden` leads to the message field with no PIN
  // entered.
  await ben.phone.page.getByTestId("pinComponent_View_1").getByRole("switch").check();
  await enterPin(ben.phone);
  await messageRow(ben.phone, "Come in").waitFor();

  // If no lock comes, a modal that he had open would lie over the chat.
  await leaveChat(ben.phone);
  await ben.phone.tap("Menu");
  await ben.hideApp();
  await ada.noLongerSees("Online");
  await write(ada, "Sit down");
  await ben.receive();
  await ben.tapWhileHidden();
  await messageField(ben.phone).waitFor();
});

test("a closed app rings until the caller gives up, or until the call is taken behind the PIN", async () => {
  const { ada, ben, bens } = await openPair({ askBack: true });
  // Watching starts before the first call, and on Ben's phone before he accepts, so that no
  // connection is made unseen. His can only start after the tap, which opens his app afresh.
  await callsOn(ada).watchConnections();
  await ben.closeApp();
  await callsOn(ada).dial(bens, true);
  await ben.receive();
  expect(await ben.shown()).toEqual(["Yarvo: Incoming voice call"]);
  await callsOn(ada).hangUp();
  await ben.receive();
  // The missed call replaces the ringing notification, so nothing is left that claims a call is
  // still coming in.
  expect(await ben.shown()).toEqual(["Yarvo: Missed voice call"]);

  await ben.tap();
  await unlock(ben.phone);
  await enterChat(ben.phone);
  await messageRow(ben.phone, "Missed voice call").waitFor();
  await leaveChat(ben.phone);
  await ben.phone.page.getByTestId("tab_callLogs").click();
  await ben.phone.page.getByRole("button", { name: /^Ada.*Missed/ }).waitFor();

  // A tap on one that still rings leads to it.
  await ben.closeApp();
  await callsOn(ada).dial(bens, true);
  await ben.receive();
  await ben.tap();
  await unlock(ben.phone);
  await callScreen(ben.phone, "incoming");
  await callsOn(ben.phone).watchConnections();
  await ben.phone.tap("Accept");
  // Both ends are checked, since one phone showing "connected" says nothing about the other.
  for (const phone of [ada, ben.phone]) await callScreen(phone, "connected");
});

test("a window that only says that another one has the app keeps no notification away", async () => {
  const service = await openPushService();
  onTestFinished(service.close);
  const world = await openWorld({ settings: { pushHosts: [service.origin] } });
  const ben = await openNotifiedPhone(world, "ben", service);
  const to = await register(ben.phone, "Ben");
  await ben.registered(to);
  const second = await ben.phone.openSecondTab("/?second");
  await second.getByRole("button", { name: "Use it here" }).click();
  await second.getByTestId("pinComponent_View_1").waitFor();
  // Only the second window is hidden. The first stays in view, but it has given the app away and
  // can't show a message, so it mustn't count as an open app.
  await ben.hideApp(second);
  // There is no Ada in this world, so the push is written by hand, with the fields a message
  // needs.
  await ben.receive({ type: "Message", to, chatId: "1", title: "Ada" });
  expect(await ben.shown()).toEqual(["Ada: New message"]);
});

test("after the decoy PIN and after a sign-out nothing is shown, and the real PIN ends that", async () => {
  const { ada, ben, bens, service } = await openPair({ askBack: true });
  const { phone } = ben;
  const DECOY = "1470";
  await setDecoyPin(phone, DECOY);
  await returnWith(phone, DECOY);
  // Polled, because the subscription ends some time after the decoy PIN is entered. Closing the
  // app sooner could cut that off.
  await expect.poll(ben.isSubscribed).toBe(false);
  await ben.closeApp();
  await openChat(ada, "Ben");
  await write(ada, "Behind the decoy");
  await ben.receive();
  expect(await ben.shown()).toEqual([]);

  await phone.open();
  await unlock(phone);
  await expect.poll(ben.isSubscribed).toBe(true);
  // The real PIN subscribes anew, and the new registration has to be through before the app is
  // closed again.
  await ben.registered(bens);
  await ben.closeApp();
  await write(ada, "In the open");
  await ben.receive();
  expect(await ben.shown()).toEqual(["Yarvo: New message"]);
  await ben.receive(erasurePush(bens));
  expect(await ben.shown()).toEqual([]);
  // Once the account is on another phone, nobody is named on this one.
  await ben.receive(service.to("ben").at(-1));
  // The message push replayed just above has put up a notification again. This one must clear it
  // away as well as show its own, so exactly one entry is expected.
  await ben.receive({ type: "DEVICE_CHANGED", to: bens });
  expect(await ben.shown()).toEqual([expect.stringMatching(/^Yarvo: .*another/)]);

  await phone.open();
  await unlock(phone);
  await signOut(phone);
  await expect.poll(ben.isSubscribed).toBe(false);
  await ben.closeApp();
  // A push that was already on its way shows nothing.
  await ben.receive(service.to("ben").at(-1));
  expect(await ben.shown()).toEqual([]);
});
