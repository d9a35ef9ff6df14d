/*
 * Checks how an arriving message makes itself known: by a banner, a sound, a system notification,
 * or not at all. Simulated phones are opened for each test, and their outlets are replaced by
 * recorders, so that a test compares what was recorded with what the situation calls for. The
 * first and the last test send messages through the whole receiving path, while the two in between
 * call `announceMessage` directly with a hand-made arrival. The tables run in order on the same
 * phones, so what one case stores is still there for the next.
 */
import {
  caughtUp,
  chatOf,
  envelopeFor,
  eventually,
  type HandMade,
  openChatter,
  say,
  twoFriends,
} from "@testing/phones/chatting";
import { befriend } from "@testing/phones/messenger";
import { expect, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { EMsgTypes as Type } from "@/wire/enums";
import { messageFrom } from "@/wire/records/message";
import { wireMessageShape } from "@/wire/socket/chatConfig";
import type { Source } from "../arrivals/incoming";
import type { BannerRequest } from "../control/ports";

test("a live message is announced as its chat and the state of the app call for", async () => {
  const { ada, ben } = await twoFriends();
  const chatId = chatOf(ada, ben);
  // The reactions below need a message of Ben's own to point at.
  const own = await say(ben, ada, "his own");
  await ben.corvelService.set({ enableMessageNotification: true });
  let signs: string[] = [];
  Object.assign(ben.controlPorts, {
    showBanner: async () => signs.push("banner") < 0,
    playIncomingSound: () => signs.push("ding"),
    playIncomingInAppSound: () => signs.push("sound"),
    playIncomingInAppReactionSound: () => signs.push("pop"),
    playIncomingInAppScreenShotSound: () => signs.push("shutter"),
  });

  ben.device.answers.notificationPermission = 1;
  ben.device.notifications.show = async (_, words, more) => {
    // This is checked before the sign is noted, so a notification that names the wrong chat or
    // account leaves no sign, and a case that expects one fails.
    expect(more).toMatchObject({ push: { chatId, to: ben.userNumber } });
    signs.push(more?.isQuiet ? words : `${words}, aloud`);
  };

  const text = { type: Type.text, sealed: "hello" };
  // `fields` is spread last, so a case can point the reaction at another message. The final case
  // does so with the `created` of the first one, which is a text by Ada herself.
  const reacting = (fields: object) => ({
    type: Type.reaction,
    content: { created: own.created, ...fields },
  });
  const heart = reacting({ emoji: "heart" });
  // Laid over the global state before each case, so that a chat left open or a lock left up in one
  // case doesn't reach the next.
  const idle = {
    currentChat: "",
    activeProfile: false,
    showedPinModal: false,
    reversPinEnabled: false,
    currentStoreVersion: 0,
  };
  // The situations build on each other: `hidden`, `beside` and `underCall` all keep the chat open,
  // so that the cases show when an open chat still isn't in view.
  const open = { currentChat: chatId };
  const hidden = { ...open, isHidden: true } as const;
  const beside = { ...open, isBeside: true } as const;
  const picking = { ...hidden, isPicking: true } as const;
  const away = { ...hidden, answerdCall: true } as const;
  const underCall = { ...open, answerdCall: true, isCovered: true } as const;
  // A banner inside the call's window comes as an event and not through `showBanner`, so it gets a
  // sign of its own.
  ben.subscribeTo(ben.EListners.inCallMessageNotification, () => signs.push("banner in the call"));
  // Each case holds its name, the message, what differs from the idle state, and the expected
  // signs in their order.
  const cases: [
    string,
    HandMade,
    Partial<typeof idle> & {
      /**
       * With "until now" the mute is still recorded on the conversation, but its time is over.
       */
      isMuted?: true | "until now";
      isBlocked?: true;
      answerdCall?: true;
      isCovered?: true;
      isHidden?: true;
      /**
       * Either value puts another window ahead of the app; "unnoticed" also takes away the
       * permission for notifications.
       */
      isBeside?: true | "unnoticed";
      isPicking?: true;
      wantsSoundOnly?: true;
    },
    string[],
  ][] = [
    ["another chat", { ...text, created: "1700000000000" }, {}, ["banner", "sound"]],
    ["the same message again", { ...text, created: "1700000000000" }, {}, []],
    ["the open chat", text, open, ["ding"]],
    ["a profile over the open chat", text, { ...open, activeProfile: true }, ["banner", "sound"]],
    ["the open chat, while a picture is picked", text, picking, ["ding"]],
    ["a hidden app that has something to send", text, hidden, ["New message, aloud"]],
    ["the open chat beside another window", text, beside, ["New message, aloud"]],
    ["the same, locked", text, { ...beside, showedPinModal: true }, ["New message, aloud"]],
    [
      "another chat, no notifications allowed",
      text,
      { isBeside: "unnoticed" },
      ["banner", "sound"],
    ],
    ["the open chat during a call", text, { ...open, answerdCall: true }, []],
    ["the chat under the call's window", text, underCall, ["banner in the call"]],
    ["a reaction in the chat under the call's window", heart, underCall, ["banner in the call"]],
    ["the same, with sounds only", text, { ...underCall, wantsSoundOnly: true }, []],
    ["a hidden app in a call", text, away, ["New message"]],
    ["a hidden app in a call, locked", text, { ...away, showedPinModal: true }, ["New message"]],
    ["a muted chat, hidden in a call", text, { ...away, isMuted: true }, []],
    ["a reaction in a muted chat, hidden in a call", heart, { ...away, isMuted: true }, []],
    ["the decoy, hidden in a call", text, { ...away, reversPinEnabled: true }, []],
    ["the decoy beside another window", text, { ...beside, reversPinEnabled: true }, []],
    [
      "the same, locked again",
      text,
      { ...beside, reversPinEnabled: true, showedPinModal: true },
      ["New message, aloud"],
    ],
    ["a muted chat", text, { isMuted: true }, []],
    ["a chat whose mute has run out", text, { isMuted: "until now" }, ["banner", "sound"]],
    ["a muted chat that is open", text, { ...open, isMuted: true }, ["ding"]],
    ["the same beside another window", text, { ...beside, isMuted: true }, []],
    [
      "the same, no notifications allowed",
      text,
      { ...open, isBeside: "unnoticed", isMuted: true },
      [],
    ],
    [
      "the open chat beside another window, no notifications allowed",
      text,
      { ...open, isBeside: "unnoticed" },
      ["ding"],
    ],
    ["behind the lock", text, { ...open, showedPinModal: true }, []],
    ["at the update screen, where no lock stands", text, { currentStoreVersion: 1e6 }, []],
    ["behind the decoy", text, { reversPinEnabled: true }, []],
    ["a screenshot", { type: Type.screenShot }, {}, ["banner", "shutter"]],
    ["a reaction in a muted chat", heart, { isMuted: true }, ["banner", "pop"]],
    ["another chat, with sounds only", text, { wantsSoundOnly: true }, ["sound"]],
    ["a reaction, with sounds only", heart, { wantsSoundOnly: true }, ["pop"]],
    ["a reaction in the open chat", heart, open, ["pop"]],
    ["somebody blocked", text, { isBlocked: true }, []],
    ["somebody blocked, in the open chat", text, { ...open, isBlocked: true }, []],
    ["a reaction of somebody blocked", heart, { ...open, isBlocked: true }, []],
    ["a reaction behind the decoy", heart, { ...open, reversPinEnabled: true }, []],
    ["a reaction taken back", reacting({ type: "remove" }), {}, []],
    ["a reaction to her own text", reacting({ created: "1700000000000", emoji: "sad" }), {}, []],
  ];

  for (const [name, message, given, expected] of cases) {
    // The conditions that are set through the phone, its settings or its database are taken out
    // here. What remains in `state` are fields of the global state and can be assigned as they
    // are.
    const { isMuted, isBlocked, isHidden, isPicking = false, wantsSoundOnly, ...more } = given;
    const { answerdCall = false, isCovered, isBeside, ...state } = more;
    signs = [];
    Object.assign(ben.globalState, idle, state);
    ben.callState.set({ answerdCall, isCallLayerVisible: isCovered ?? false });
    // The values that a case leaves out are set as well, here and below, because the phone keeps
    // what the case before gave it.
    ben.device.setAhead(!isBeside);
    ben.device.answers.notificationPermission = isBeside === "unnoticed" ? 0 : 1;
    ben.device.setAppState(isHidden ? "background" : "active");
    vi.spyOn(ben.globalState, "isBrowsingGallery", "get").mockReturnValue(isPicking);
    await ben.corvelService.set({
      messageNotificationAlertType: wantsSoundOnly ? "sound_only" : "banner",
    });
    const author = { userNumber: ada.userNumber, isBlockedByMe: isBlocked ?? false };
    await ben.dbService.updateFriend(author);
    // The mute began 50 minutes ago. Lasting 60 minutes, it has ten left; lasting 49, it ended a
    // minute ago.
    await ben.dbService.updateConversationsbyId(chatId, {
      mutedAt: isMuted ? Date.now() - 50 * 60_000 : "",
      mutedDuration: isMuted === "until now" ? 49 : 60,
    });
    await ben.messagesService.chatConfigEventReceived(await envelopeFor(ada, ben, message));
    // Signs may come after the receiving call has settled, so the list is polled. The name tells
    // which case failed.
    await expect.poll(() => signs, { message: name }).toEqual(expected);
  }
});

// The app is in the background throughout, so each message should become a system notification
// whose push type and words fit what happened.
test("an app that nobody looks at says as much as a closed one", async () => {
  const { ada, ben } = await twoFriends();
  const { announceMessage } = await import("./announce");
  await ben.corvelService.set({ enableMessageNotification: true });
  ben.device.answers.notificationPermission = 1;
  ben.device.setAppState("background");
  const shown: (string | undefined)[][] = [];
  ben.device.notifications.show = async (_, words, more) => {
    shown.push([more?.push?.type, words]);
  };

  // The bare number stands for a group's chat id, in contrast to the id made from two people.
  const [pair, group, account] = [chatOf(ada, ben), "1700000000000", ben.userNumber];
  // Being mentioned counts for the account itself: the list with Ada alone in it has to give the
  // plain group message.
  const naming = (...mentionedUsers: string[]) => ({ metaData: { mentionedUsers } });
  const cases: [chatId: string, type: string, more: object, pushed: string, words: string][] = [
    [pair, Type.screenShot, {}, "ChatScreenShot", "A screenshot of your chat was taken"],
    [pair, Type.addedByQRCode, {}, "QrCode", "Added you by your QR code"],
    [group, Type.text, naming(ada.userNumber, account), "GroupMention", "You were mentioned"],
    [group, Type.text, naming(ada.userNumber), "GroupMessage", "New message"],
  ];
  // The last two fields are gathered into `expected`, in the same order in which `show` records
  // type and words.
  for (const [chatId, type, more, ...expected] of cases) {
    const message = wireMessageShape.parse((await envelopeFor(ada, ben, { type })).message);
    const arrival = { message, chatId, account, isOwnCopy: false, road: "live" } as const;
    // A banner inside the app would be wrong here, so asking for one raises a failure.
    const source = { showBanner: expect.fail } as unknown as Source;
    const announce = (draft: object) =>
      announceMessage({ ...arrival, source }, messageFrom({ conversationId: chatId, ...draft }));
    // Emptied in place, because the recorder above keeps pushing to this same array.
    shown.length = 0;
    // Of a missed call, the phone has heard otherwise.
    announce({ type: Type.missedCall });
    // Two messages are announced but one entry is expected, which shows that the missed call
    // before this one added nothing.
    announce({ type, ...more });
    await expect.poll(() => shown, { message: type }).toEqual([expected]);
  }
});

// Messages that come in a batch after a break are judged by their own time: a minute old still
// sounds, an hour old doesn't.
test("in the open chat, what comes late sounds once, and not at all if it is old", async () => {
  const { ada, ben } = await twoFriends();
  const { announceMessage } = await import("./announce");
  const chatId = chatOf(ada, ben);
  const onSound = vi.fn();
  Object.assign(ben.controlPorts, { playIncomingSound: onSound });
  ben.globalState.currentChat = chatId;

  const recent = Date.now() - 60_000;
  const old = Date.now() - 60 * 60_000;
  const { message: given } = await envelopeFor(ada, ben, { type: Type.text });
  // `times` lists the messages of one batch in order. For the end of a long break, the hour-old
  // one stays silent and the one from a minute ago gives the single sound.
  const cases: [name: string, times: number[], more: object, sounds: number][] = [
    ["after a short break", [recent, recent + 1], {}, 1],
    ["after a long one", [old, old + 1], {}, 0],
    ["the end of a long one", [old, recent], {}, 1],
    ["a stranger's next message", [recent], { road: "request" }, 1],
    ["his own", [recent], { isOwnCopy: true }, 0],
    ["another chat", [recent], { chatId: "1700000000000" }, 0],
  ];
  for (const [name, times, more, sounds] of cases) {
    // This resets the count alone; the phone and the loaded module go on from case to case.
    onSound.mockClear();
    const source = { showBanner: expect.fail } as unknown as Source;
    for (const time of times) {
      // All messages are copies of one envelope and differ in their time.
      const message = wireMessageShape.parse({ ...Object(given), time: String(time) });
      const arrival = { message, chatId, account: ben.userNumber, isOwnCopy: false, source };
      // `more` comes last, so a case can replace the road, the chat or whose copy it is. Nothing
      // is awaited before the count is checked, so the sound has to be asked for within this call.
      announceMessage({ ...arrival, road: "batch", ...more }, messageFrom(message));
    }
    expect(onSound, name).toHaveBeenCalledTimes(sounds);
  }
});

// Three breaks follow one another, and they differ in whether the app was in view while the line
// was down.
test("what comes during a short break of the line is told of once, unless a push has told of it", async () => {
  const { server, ada, ben } = await twoFriends();
  // With a second friend, what was missed is spread over two chats.
  const eve = await openChatter(server, "Eve");
  await befriend(eve, ben);
  await ben.corvelService.set({ enableMessageNotification: true });
  const told: unknown[] = [];
  Object.assign(ben.controlPorts, {
    showBanner: async ({ message }: BannerRequest) => told.push(message.content) < 0,
  });

  for (const [text, appState] of [
    ["in view", "active"],
    ["left", "background"],
    ["in view again", "active"],
  ] as const) {
    await ben.goOffline();
    ben.device.setAppState(appState);
    // Three messages wait in each round, two from Ada around one from Eve, yet a round may add no
    // more than one banner.
    for (const friend of [ada, eve, ada]) await say(friend, ben, text);
    await delay(10);
    // The app is in view again before the line returns in each round, so the outcome depends on
    // its state during the break and not on its state at the reconnect.
    ben.device.setAppState("active");
    await ben.goOnline();
    // Each round is finished before the next begins, so that its messages can't be counted with
    // later ones.
    await caughtUp(server, ben);
  }
  // Nine messages lead to two banners. The round spent in the background adds none, since a push
  // would have told of those messages.
  await eventually(() => told).toEqual(["in view", "in view again"]);
});
