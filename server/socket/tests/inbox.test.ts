/*
 * Sends raw socket events and HTTP requests as Ada and Bob to a running server, then compares what
 * a connection heard live with what the store still holds for each device. A message leaves a
 * separate copy for each receiving device and for the sender's other devices, so tests that count
 * copies link the extra device before sending. Looking at the waiting items doesn't remove them,
 * which lets a test check the same inbox repeatedly. Some tests go past the socket to the store,
 * to set up a failure or a shortage of room, or to read file claims and news.
 */
import { takeFaults } from "@testing/faults";
import {
  ada,
  befriend,
  bob,
  chatId,
  connect,
  deletion,
  eventsOf,
  eventually,
  heardBy,
  link,
  OK,
  SAVED,
  server,
  toAda,
  toBob,
  waitingFor,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import { formWith, refused, signUpRaw } from "@testing/raw/rawApi";
import { rawEnvelope } from "@testing/raw/rawSocket";
import { beforeEach, describe, expect, test, vi } from "vitest";
import { z } from "zod";
import { EMsgTypes } from "@/wire/enums";
import { awaitedFiles } from "../../store/fileClaims";

withAdaAndBob();

describe("the inbox", () => {
  beforeEach(befriend);

  test("each device keeps its copy until it deletes it itself", async () => {
    const [adaTablet, bobTablet] = [link(ada), link(bob)];
    const [sender, receiver] = [await connect(ada), await connect(bob)];
    const reply = await sender.ask("chatConfig", { ...toBob("1"), pushData: { title: "Ada" } });
    expect(reply).toEqual({ status: "ok", type: "other_user_online" });
    const [live] = await heardBy(receiver, "chatConfig");
    expect(live).toMatchObject({
      type: "create",
      message: { sender: ada.number, receiver: bob.number },
    });
    // pushData travels beside the message in the request and must not be passed on to the
    // receiver's connection.
    expect(live).not.toHaveProperty("pushData");
    // On a first message convoConfig has to arrive before chatConfig. Taking the last two events
    // leaves out whatever connecting had already brought.
    expect(eventsOf(receiver).slice(-2)).toEqual(["convoConfig", "chatConfig"]);

    await sender.ask("DELETE_MULTIPLE_MESSAGES", deletion("1"));
    expect(await waitingFor(bob)).toHaveLength(1);
    await receiver.ask("DELETE_MULTIPLE_MESSAGES", deletion("1"));
    expect(await waitingFor(bob)).toEqual([]);
    expect(await waitingFor(bobTablet)).toMatchObject([{ created: "1" }]);
    // Ada's other device gets the message as one from her to herself, while the device that sent
    // it has nothing waiting.
    expect(await waitingFor(adaTablet)).toMatchObject([
      { sender: ada.number, receiver: ada.number },
    ]);
    expect(await waitingFor(ada)).toEqual([]);
  });

  // Both items carry created "1" and differ in type alone, yet the request names just the
  // messageId. The first round must pick the userPrivacy item and leave the text; the second finds
  // no such item and must not fall back to the text.
  test("a profile that is deleted by its time takes no words of the same millisecond along", async () => {
    const [sender, receiver] = [await connect(ada), await connect(bob)];
    await sender.ask("chatConfig", toBob("1", { type: "userPrivacy" }));
    await sender.ask("chatConfig", toBob("1"));
    expect(await waitingFor(bob)).toHaveLength(2);
    for (let times = 0; times < 2; times++) {
      await receiver.ask("DELETE_USER_PRIVACY", { messageId: "1" });
      expect(await waitingFor(bob)).toMatchObject([{ type: "text" }]);
    }
  });

  test("nor does one go that hasn't been handed over, or one of two", async () => {
    const { inbox } = server.store;
    const device = { account: bob.number, udid: bob.udid };
    const put = (sender: string) =>
      inbox.put(device, {
        ...{ sender, conversationId: sender, created: "5", kind: "message userPrivacy", body: {} },
      });
    // Each call also removes, so it is a step of the test and not a mere look. An item goes only
    // if it is the single one handed over that fits: bob stays while unmarked, then goes once
    // marked although the unmarked cleo fits too, and when both are marked neither goes.
    const sendersLeft = () => {
      inbox.removeHandedOver(device, "5", "userPrivacy");
      return inbox.waitingFor(device).map(({ sender }) => sender);
    };
    put("bob");
    expect(sendersLeft()).toEqual(["bob"]);
    inbox.markHandedOver(device);
    put("cleo");
    expect(sendersLeft()).toEqual(["cleo"]);
    put("bob");
    inbox.markHandedOver(device);
    expect(sendersLeft()).toHaveLength(2);
  });

  test("a repeat replaces in place, and a resend arrives as a new message would", async () => {
    const sender = await connect(ada);
    expect(await sender.ask("chatConfig", toBob("1"))).toEqual(SAVED);
    await sender.ask("chatConfig", toBob("2"));
    const receiver = await connect(bob);
    await sender.ask("chatConfig", {
      ...toBob("1", { content: "new key" }),
      type: "RESEND_MESSAGE",
    });
    // The receiver connected after "1" and "2" were stored, so the one live event is the resend,
    // turned into a create. In the inbox it takes the place of the old "1", with the new content,
    // and stays ahead of "2".
    expect(await heardBy(receiver, "chatConfig")).toMatchObject([{ type: "create" }]);
    expect(await waitingFor(bob)).toMatchObject([
      { created: "1", content: "new key" },
      { created: "2" },
    ]);
  });

  test("a server that stops between store and acknowledgement neither loses nor doubles", async () => {
    const sender = await connect(ada);
    const { inbox } = server.store;
    const put = inbox.put;
    // The real put runs before the pause, so the message is stored but its acknowledgement is lost
    // with the connection. The sender can't tell this from a failed send and repeats it; the
    // repeat must be accepted and still leave one copy.
    vi.spyOn(inbox, "put").mockImplementationOnce((...item) => {
      put(...item);
      void server.pause();
    });
    await expect(sender.ask("chatConfig", toBob("1"))).rejects.toThrow("disconnected");
    await server.restart();
    expect(await waitingFor(bob)).toHaveLength(1);
    expect(await (await connect(ada)).ask("chatConfig", toBob("1"))).toMatchObject(OK);
    expect(await waitingFor(bob)).toHaveLength(1);
  });

  test("what a full disk didn't take is neither acknowledged nor relayed", async () => {
    const [sender, receiver] = [await connect(ada), await connect(bob)];
    const { db } = server.store;
    db.limitGrowth(0);
    // From here on calls to limitGrowth do nothing, so the server can't lift the limit of 0 that
    // was just set. The 90,000 characters make the database need room it can't get.
    vi.spyOn(db, "limitGrowth").mockReturnValue();
    const large = toBob("1", { type: "image", content: "x".repeat(90_000) });
    await expect(sender.ask("chatConfig", large)).rejects.toThrow("disconnected");
    expect(await heardBy(receiver, "chatConfig")).toEqual([]);
    expect(receiver.payloadsOf("convoConfig")).toEqual([]);
    expect(takeFaults().map(String)).toEqual([expect.stringContaining("disk is full")]);
  });

  test("while the disk is nearly full, people still read and erase, and writers wait", async () => {
    const sender = await connect(ada);
    await sender.ask("chatConfig", toBob("1"));
    const free = vi.spyOn(server.store, "bytesFree").mockReturnValue(100 * 1024 ** 2);
    const note = rawEnvelope(ada.number, ada.number, { created: "2" });
    // A note to self is stored for other devices, so the laptop gives it somewhere to go. Last
    // seen 31 days ago, it must still be among the two devices held at the end: shortage of room
    // doesn't drop it.
    const laptop = link(ada);
    const monthAgo = Date.now() - 31 * 24 * 3_600_000;
    server.store.devices.setLastSeen({ account: ada.number, udid: laptop.udid }, monthAgo);
    for (const message of [toBob("2"), note]) {
      expect(await sender.ask("chatConfig", message)).toMatchObject(refused("inbox_full"));
    }
    expect(takeFaults().join()).toMatch(/disk is almost full/);
    expect(await waitingFor(bob)).toMatchObject([{ created: "1" }]);
    // This is a chatConfig event like the two refused ones, but it takes something back, so it
    // passes while the disk is still nearly full.
    const takingBack = toBob("3", { type: EMsgTypes.deleteMessages, content: '["1"]' });
    expect(await sender.ask("chatConfig", takingBack)).toMatchObject(OK);
    expect(server.store.devices.holding(ada.number)).toHaveLength(2);
    free.mockRestore();
    expect(await sender.ask("chatConfig", toBob("2"))).toMatchObject(OK);
  });

  test("on a disk that stays nearly full, what was deleted makes room for new words", async () => {
    const { store } = server;
    const sender = await connect(ada);
    vi.spyOn(store, "bytesFree").mockReturnValue(127 * 1024 ** 2);
    expect(await sender.ask("chatConfig", toBob("1"))).toMatchObject(refused("inbox_full"));
    expect(takeFaults()).toHaveLength(1);
    // Dropping the table leaves about 2 MiB of unused pages inside the database file. The reported
    // free space stays at 127 MiB, so it is those pages that get the same message accepted.
    store.db.run("CREATE TABLE past AS SELECT zeroblob(2 * 1024 * 1024)");
    store.db.run("DROP TABLE past");
    expect(await sender.ask("chatConfig", toBob("1"))).toMatchObject(OK);
  });

  test("a note to self goes to the other devices only, a report to oneself nowhere", async () => {
    const tablet = link(ada);
    const phone = await connect(ada);
    await phone.ask("chatConfig", rawEnvelope(ada.number, ada.number, { created: "1" }));
    await phone.ask(
      "chatConfig",
      rawEnvelope(ada.number, ada.number, { created: "2", type: "delivery" }),
    );
    // The match covers the whole list, so the delivery report "2" didn't reach the tablet either.
    expect(await waitingFor(tablet)).toMatchObject([{ created: "1" }]);
    expect(await waitingFor(ada)).toEqual([]);
  });

  test("however much was taken back meanwhile, no more than a page of it is read ahead of the chats", async () => {
    const sender = await connect(ada);
    // Each of the three items is over 150,000 characters long, so one fills what may be sent
    // before INIT. All three must still come afterwards through GET_USER_ALL_MESSAGES, which is
    // polled because it may arrive after connect returns.
    const content = JSON.stringify(["1", "x".repeat(150_000)]);
    for (const created of ["2", "3", "4"]) {
      const takingBack = toBob(created, { type: EMsgTypes.deleteMessages, content });
      expect(await sender.ask("chatConfig", takingBack)).toEqual(SAVED);
    }
    const receiver = await connect(bob);
    const ahead = receiver.heard.slice(0, eventsOf(receiver).indexOf("INIT"));
    expect(ahead.filter(({ event }) => event === "chatConfig")).toHaveLength(1);
    const handedOver = () => receiver.payloadsOf("GET_USER_ALL_MESSAGES").flat();
    await expect.poll(handedOver).toHaveLength(3);
  });

  test("waiting messages are counted only for accounts of the asking device", async () => {
    const cleo = await signUpRaw(server, "Cleo");
    server.store.devices.setRole({ account: bob.number, udid: cleo.udid }, "linked");
    const sender = await connect(ada);
    await sender.ask("chatConfig", toBob("1"));
    await sender.ask("chatConfig", toBob("2", { type: "delivery" }));
    const question = { userNumbers: [ada.number, bob.number] };
    const reply = await (await connect(cleo)).ask("GET_REMEMBERED_MESSGES_COUNT", question);
    // Cleo's device is linked to Bob's account and not to Ada's, so Ada's number is left out of
    // the answer instead of being given as 0. The delivery report isn't counted, which leaves 1.
    expect(reply).toEqual({
      message: [{ userNumber: bob.number, count: 1 }],
      isErasureOrdered: false,
    });
  });

  test("a read mark from a device that was away replaces none that reaches further", async () => {
    const tablet = link(bob);
    const [sender, phone] = [await connect(ada), await connect(bob)];
    await sender.ask("chatConfig", toBob("1"));
    const seen = { type: "messageSeen", conversationId: chatId };
    // "3" replaces "1", and the late "2" must not replace "3", so a single mark waits for the
    // tablet.
    for (const lastCreated of ["1", "3", "2"]) {
      await phone.ask("chatConfig", { ...seen, lastCreated });
    }
    const waiting = server.store.inbox.waitingFor({ account: bob.number, udid: tablet.udid });
    const marks = waiting.filter(({ kind }) => kind.endsWith("messageSeen"));
    expect(marks.map(({ body }) => body)).toMatchObject([{ payload: { lastCreated: "3" } }]);
  });

  test("a device can still fetch a photo that the one which erases the chat never had", async () => {
    const tablet = link(bob);
    const [sender, receiver] = [await connect(ada), await connect(tablet)];
    for (const created of ["1", "2"]) {
      const address = await ada.read("POST aws/uploadfilesv2", formWith(created));
      const fileUrl = address.split("/").at(-1);
      await sender.ask("chatConfig", toBob(created, { type: "image", fileUrl }));
      await receiver.ask("DELETE_MULTIPLE_MESSAGES", deletion(created));
    }
    const awaited = () =>
      server.store.db
        .all(
          z.object({ created: z.string() }),
          "SELECT created FROM fileClaims JOIN devices USING (inboxId) WHERE udid = ?",
          tablet.udid,
        )
        .map(({ created }) => created);
    // The tablet has deleted both messages, but its claims on the files outlive them.
    expect(awaited()).toEqual(["1", "2"]);
    const phone = await connect(bob);
    await phone.ask("DELETE_MULTIPLE_MESSAGES", deletion("2"));
    // The phone lists "2" as something it had and "1" not. The erasure therefore ends the tablet's
    // claim on the second photo, while the first stays available to it.
    const had = ["0", "2"].map((created) => [ada.number, created]);
    const erasure = { type: "DELETE_FOR_ME", conversation: { chatId }, keptOutUpTo: 2, had };
    await phone.ask("convoConfig", erasure);
    await eventually(awaited).toEqual(["1"]);
  });

  test("only its author takes a photo back before his other devices have it", async () => {
    link(ada);
    const [author, friend] = [await connect(ada), await connect(bob)];
    const address = await ada.read("POST aws/uploadfilesv2", formWith("sealed"));
    const fileUrl = address.split("/").at(-1) ?? "";
    const readers = () => awaitedFiles(server.store.db, [fileUrl]).map(({ account }) => account);
    await author.ask("chatConfig", toBob("1", { type: "image", fileUrl }));
    // The two are Bob's device and Ada's linked one. The same request to take "1" back changes
    // nothing when Bob sends it, and ends both claims when Ada does.
    expect(readers()).toHaveLength(2);
    const takingBack = { type: EMsgTypes.deleteMessages, content: '["1"]' };
    await friend.ask("chatConfig", toAda("2", takingBack));
    expect(readers()).toHaveLength(2);
    await author.ask("chatConfig", toBob("3", takingBack));
    expect(readers()).toEqual([]);
  });

  test("what was read elsewhere, taken back or written by himself is no news to a device", async () => {
    const tablet = { account: bob.number, udid: link(bob).udid };
    const [sender, phone] = [await connect(ada), await connect(bob)];
    const news = () => server.store.news.waitingFor(tablet, ["text"]);
    for (const created of ["1", "2", "4"]) await sender.ask("chatConfig", toBob(created));
    await phone.ask("chatConfig", toAda("5"));
    // "1", "2" and "4" count, and his own "5" doesn't. The mark up to "2" then leaves "4", and "3"
    // makes it two again: what counts is whether created lies beyond the mark, not when the
    // message arrived.
    expect(news()).toMatchObject([{ chatId, amount: 3 }]);
    // This read mark had waited for a connection, and says nothing of what came meanwhile.
    await phone.ask("chatConfig", {
      type: "messageSeen",
      conversationId: chatId,
      lastCreated: "2",
    });
    expect(news()).toMatchObject([{ chatId, amount: 1 }]);
    // Written early, on a phone that was offline.
    await sender.ask("chatConfig", toBob("3"));
    expect(news()).toMatchObject([{ chatId, amount: 2 }]);
    const isRead = (created: string) =>
      server.store.news.isRead(tablet, chatId, ada.number, created);
    expect(["1", "2", "3", "4"].filter(isRead)).toEqual(["1", "2"]);
    // Taking back "3" and "4" empties the news, and "6" adds none itself, since the news is asked
    // for text alone.
    await sender.ask("chatConfig", toBob("6", { type: "deleteMessages", content: '["3","4"]' }));
    expect(news()).toEqual([]);
  });
});
