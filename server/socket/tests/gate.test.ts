import {
  ada,
  befriend,
  bob,
  chatId,
  connect,
  creation,
  heardBy,
  link,
  OK,
  SAVED,
  server,
  toAda,
  toBob,
  waitingFor,
  withAdaAndBob,
} from "@testing/adaAndBob";
import { refused } from "@testing/rawApi";
import { rawEnvelope } from "@testing/rawSocket";
import type { TestServer } from "@testing/server";
import { describe, expect, test } from "vitest";
import { createChatID } from "@/wire/chatId";
import { transportKey } from "@/wire/digest";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { joinTrailingKey } from "@/wire/socket/codec";
import { createCodec } from "../codec";

withAdaAndBob();

describe("who may write", () => {
  const setBob = (settings: Parameters<TestServer["store"]["accounts"]["update"]>[1]) => () =>
    server.store.accounts.update(bob.number, settings);

  test.each([
    ["blocked", () => server.store.contacts.block(bob.number, ada.number), "text"],
    ["blocking", () => server.store.contacts.block(ada.number, bob.number), "text"],
    ["friends only", setBob({ allowMessages: "FRIENDS" }), "text"],
    ["no voice notes", setBob({ allowVoiceNotes: "DISABLED" }), "voice"],
    ["a stranger's control message", () => {}, "conversationDeleted"],
  ])("%s: acknowledged as if away, and nothing arrives", async (_, arrange, type) => {
    arrange();
    const receiver = await connect(bob);
    const heardBefore = receiver.heard.length;
    expect(await (await connect(ada)).ask("chatConfig", toBob("1", { type }))).toEqual(SAVED);
    await receiver.settle();
    expect(receiver.heard).toHaveLength(heardBefore);
    expect(await waitingFor(bob)).toEqual([]);
  });

  test("a stranger gets three messages through until he is answered", async () => {
    const tablet = link(ada);
    const sender = await connect(ada);
    for (const created of ["1", "2", "3", "2"]) {
      expect(await sender.ask("chatConfig", toBob(created))).toEqual(SAVED);
    }
    expect(await sender.ask("chatConfig", toBob("4"))).toMatchObject(refused("not_allowed"));
    expect(await waitingFor(tablet)).toHaveLength(3);
    await (await connect(bob)).ask("chatConfig", toAda("5"));
    expect(await sender.ask("chatConfig", toBob("4"))).toMatchObject(OK);
  });

  test("a request takes two messages, and only its holder can accept it", async () => {
    setBob({ allowMessages: "ALLOW_CONTACT_REQ" })();
    const sender = await connect(ada);
    const accepted = { [ada.number]: false, [bob.number]: false };
    const acceptance = { type: "ALLOW_COMMUNICATION", conversationId: chatId, data: accepted };
    await sender.ask("convoConfig", {
      ...creation({ isSpam: accepted }),
      subType: "ADD_FRIEND_VIA_LINK",
    });
    await sender.ask("chatConfig", { ...acceptance, to: bob.number });
    for (const created of ["1", "2"]) await sender.ask("chatConfig", toBob(created));
    expect(await sender.ask("chatConfig", toBob("3"))).toMatchObject(refused("not_allowed"));

    const holder = await connect(bob);
    expect(holder.payloadsOf("INIT")).toMatchObject([{ data: { conversations: [] } }]);
    expect(holder.payloadsOf("USER_SPAM_CONVERSATIONS")).toMatchObject([
      [{ chatId, creator: ada.number }],
    ]);
    await holder.ask("chatConfig", { ...acceptance, to: ada.number });
    expect(await heardBy(sender, "chatConfig")).toMatchObject([acceptance]);
    for (const created of ["3", "4"]) {
      expect(await sender.ask("chatConfig", toBob(created))).toMatchObject(OK);
    }
  });

  test("somebody who is blocked can erase nothing on the other side", async () => {
    const sender = await connect(ada);
    await sender.ask("chatConfig", toBob("1"));
    server.store.contacts.block(bob.number, ada.number);
    const message = { type: "reversePinTriggered", created: "2" };
    await sender.ask("convoConfig", { type: "DELETEFOREVEYONE", conversation: { chatId } });
    await sender.ask("REVERSE_PIN_TRIGGERED", { friends: [bob.number], message });
    await sender.ask("chatConfig", toBob("3", { type: "deleteMessages", content: '["1"]' }));
    await sender.ask("UPDATE_USER_REAL_TIMEINFO", { type: "ACCOUNT_DELETED", to: bob.number });
    const receiver = await connect(bob);
    expect(receiver.heard.slice(-6)).toMatchObject([
      { event: "UI_LAYOUTS" },
      { payload: { data: { conversations: [{ chatId }] } } },
      {},
      { payload: [{ created: "1" }] },
      {},
      { event: "GET_PENDING_CALL" },
    ]);
  });

  test("forged and malformed events are refused, and the next one is served", async () => {
    befriend();
    const foreign = createChatID(bob.number, "555555555");
    const [sender, receiver] = [await connect(ada), await connect(bob)];
    const heardBefore = receiver.heard.length;
    const forgeries: [string, unknown][] = [
      ["chatConfig", { ...toBob("1"), conversationId: foreign }],
      ["chatConfig", toBob("1", { conversationId: foreign })],
      ["chatConfig", { ...toBob("1", { content: '{"isBlocked":true}' }), type: "ADMIN_ACTION" }],
      ["chatConfig", { ...toBob("1"), type: "DELETE_MESSAGE_ARRAY", ids: ["1"] }],
      ["chatConfig", { type: "messageSeen", to: bob.number, conversationId: chatId }],
      ["chatConfig", toBob("1", { type: "mediaTimeExceeded" })],
      ["chatConfig", toBob("1", { content: "" })],
      ["chatConfig", toBob("yesterday")],
      ["chatConfig", rawEnvelope(ada.number, "555555555", { created: "1" })],
      ["chatConfig", rawEnvelope(ada.number, OFFICIAL_NUMBERS.support, { created: "1" })],
      ["chatConfig", null],
      ["convoConfig", { type: "DEVICE_CHANGED", to: bob.number, isDeleteData: true }],
      [
        "convoConfig",
        { type: "DELETEFOREVEYONE", to: bob.number, conversation: { chatId: foreign } },
      ],
      ["convoConfig", creation({ chatId: foreign })],
      ["checkConversationExists", { conversationId: foreign }],
      ["FRIEND_ACTION_CHANGED", { type: "friendAction", created: "1", conversationId: foreign }],
      ["USER_ACTION_CHANGED", { friends: [bob.number], message: toBob("1").message }],
      ["DEVICE_CHANGED", { to: bob.number, udid: "mine", isDeleteData: true }],
      ["REQUEST", { to: bob.number }],
      ["GROUP_CONFIG", { type: "CREATE_GROUPV4" }],
      ["constructor", {}],
    ];
    for (const [event, payload] of forgeries) {
      expect(await sender.ask(event, payload), JSON.stringify([event, payload])).toMatchObject({
        status: "error",
      });
    }
    for (const garbage of [
      { type: "object", data: "no cipher" },
      { type: "object", data: {} },
      7,
    ]) {
      expect(await sender.askBare("chatConfig", garbage)).toMatchObject({ status: "error" });
    }
    await receiver.settle();
    expect(receiver.heard).toHaveLength(heardBefore);

    // Under a key of its own choosing, appended, and in somebody else's name.
    const impostor = { user: bob.number, sender: bob.number, receiver: "555555555" };
    const { data } = (await createCodec("any")).wrap({ ...toBob("1", impostor), from: bob.number });
    const appended = joinTrailingKey(String(data), await transportKey("any"));
    await sender.askBare("chatConfig", { type: "object", data: appended });
    const stamped = { user: ada.number, sender: ada.number, receiver: bob.number };
    expect(await heardBy(receiver, "chatConfig")).toMatchObject([
      { from: ada.number, message: stamped },
    ]);
  });
});
