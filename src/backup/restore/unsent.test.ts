/*
 * Plays out what becomes of Ada's unreported messages when her account goes on from a backup, on a
 * new phone or back on an earlier one. The tests share one group, choose the moment of the backup,
 * take her phone offline, sign in with her PIN and restore. What happens after a backup can reach
 * the next phone only by the journal, so the order of backup, change and upload is what each case
 * turns on. That an old message stays unsent is shown by a newer one: it arrives, and arrives
 * alone.
 */
import { holdAnswer } from "@testing/phones/answers";
import {
  type BackupPhone,
  backUp,
  backupFriends,
  openBackupPhone,
  signInOnNewPhone,
  switchOn,
} from "@testing/phones/backup";
import { allTold, eventually, rowWith, say } from "@testing/phones/chatting";
import { groupOn, joinWhenInvited, sayIn, wordsOn } from "@testing/phones/grouping";
import { befriend } from "@testing/phones/messenger";
import { signInOn } from "@testing/phones/signIn";
import { expect, test, vi } from "vitest";
import { EGroupEvents, EScoketEvents } from "@/wire/enums";
import type { MessageKey } from "@/wire/records/message";
import { BACKUP_TRAIL_OBJECT } from "../names";

/** Ada's group, to which Ben is invited. She has switched backup on. */
async function walkers() {
  const { server, ada, ben } = await backupFriends();
  // Ben is only invited at this point. A test that needs a reader calls joinWhenInvited itself,
  // and the moment it does so decides whom a waiting message can still reach.
  const members = [ben.userNumber];
  const { groupId } = await ada.groupActions.create({ name: "Walkers", members });
  await switchOn(ada);
  return { server, ada, ben, groupId };
}

/**
 * Puts two flags of the row into one word: both set give "sent", isMsgSent alone "in doubt",
 * isMessageDelivered alone "waits", neither "not delivered". A row that isn't found also reads as
 * "not delivered", because both optional chains give undefined.
 */
async function stateOn(phone: BackupPhone, message: MessageKey): Promise<string> {
  const row = await phone.dbService.getMessagebyCreated(message);
  if (row?.isMsgSent) return row.isMessageDelivered ? "sent" : "in doubt";
  return row?.isMessageDelivered ? "waits" : "not delivered";
}

// The snapshot has both messages still waiting in either case. Only the journal tells that they
// were answered afterwards, so without it the next phone must not claim that they were sent.
test.each([
  ["stored", "sent"],
  ["lost", "not delivered"],
])(
  "what left after the backup, with its journal %s, is %s on the next phone until a reader reports it",
  async (fate, state) => {
    const { server, ada, ben, groupId } = await walkers();
    await joinWhenInvited(ben, groupId);
    // Written only to be deleted after the backup, which gives the journal something to upload at
    // a moment of the test's choosing.
    const greeting = await say(ada, ben, "Hi");
    await sayIn(groupId, ada, "Hello");
    await eventually(() => wordsOn(ben, groupId)).toEqual(["Hello"]);
    // Or his phone would tell hers what the answers tell.
    await ben.goOffline();
    await allTold(ada);
    const answers = [EScoketEvents.chatConfig, EGroupEvents.GROUP_CONFIG].map((event) =>
      holdAnswer(ada, event),
    );
    await ada.sendText({ to: ben.userNumber, text: "At eight?" });
    const text = await rowWith(ada, ben, "At eight?");
    const { message: inGroup } = await ada.groupActions.write({ groupId, text: "Boots?" });
    // Both answers are on their way but kept from her phone, so the messages have left while her
    // own rows still say "waits". The snapshot has to be taken in this gap.
    for (const { isGiven } of answers) await isGiven;
    const messages = [text ?? expect.fail("The text is gone"), inGroup];
    await backUp(ada);
    for (const message of messages) expect(await stateOn(ada, message)).toBe("waits");
    // The journal goes up, and again half a minute later at the soonest, unless it tells what the next phone has to know.
    await ada.dbService.deleteMessagebyCreated(greeting);
    // This upload starts the half minute. The second one, after the answers, then goes up early
    // only because of what it tells.
    await ada.backup.uploadAsAppIsLeft(ada.userNumber);
    // Counted after the deletion has been uploaded, so that what is added from here on is due to
    // the answers: one line for each of the two messages, lines + 2.
    const lines = await ada.countJournalLines(ada.userNumber);

    for (const { letThrough } of answers) letThrough();
    for (const message of messages) await eventually(() => stateOn(ada, message)).toBe("sent");
    await eventually(() => ada.countJournalLines(ada.userNumber)).toBe(lines + messages.length);
    await ada.backup.uploadAsAppIsLeft(ada.userNumber);
    await ada.goOffline();
    const { backupObjects } = server.store;
    const journal = backupObjects.find(ada.userNumber, `${ada.userNumber}/${BACKUP_TRAIL_OBJECT}`);
    if (fate === "lost" && journal) await backupObjects.remove([journal]);

    const next = await signInOnNewPhone(server, ada, ada.pin);
    expect(await next.restoreFromActiveSource()).toBe(true);
    // The socket hasn't been opened on this phone yet, so the state comes from the restore alone
    // and not from anything a reader has said.
    for (const message of messages) expect(await stateOn(next, message)).toBe(state);

    // He has been away since they left.
    await next.transport.InitSocket();
    await ben.goOnline();
    // Ben's phone reports both messages once it is back, which lifts even "not delivered" to
    // "sent" without a resend.
    for (const message of messages) await eventually(() => stateOn(next, message)).toBe("sent");
  },
);

test("what never left waits for its author on the next phone, and reaches nobody by itself", async () => {
  const { server, ada, ben, groupId } = await walkers();
  // With Ben not yet in the group, neither the text nor the photo has a reader to go to, and the
  // snapshot keeps them as unsent.
  const { message: text } = await ada.groupActions.write({ groupId, text: "At eight?" });
  const paths = [new Blob(["a hill"])];
  const { message: photo } = await ada.sendMedia({ chatId: groupId, type: "image", paths });
  await backUp(ada);
  await ada.goOffline();
  // He joins while Ada has no phone online. The next phone therefore meets a member who wasn't
  // there when the messages were written.
  await joinWhenInvited(ben, groupId);

  const next = await signInOnNewPhone(server, ada, ada.pin);
  expect(await next.restoreFromActiveSource()).toBe(true);
  await next.transport.InitSocket();
  await sayIn(groupId, next, "Sorry, I lost my phone");
  await eventually(() => wordsOn(ben, groupId)).toEqual(["Sorry, I lost my phone"]);
  // The media are restored after the database, in a run that goes on by itself. It has to end
  // before the photo is sent again.
  await eventually(next.isMediaRestoreRunning).toBe(false);
  for (const message of [text, photo]) {
    expect(await stateOn(next, message)).toBe("not delivered");
    const row = await next.dbService.getMessagebyCreated(message);
    // This stands for the author asking for it by hand, the one way in which these messages may
    // still leave.
    await next.messageGroupSrv.emitResendMessage(row ?? expect.fail("The message is gone"));
    await eventually(() => ben.dbService.getMessagebyCreated(message)).not.toBeNull();
  }
});

test("unless nobody has joined the group yet: then it reaches the first who does, once", async () => {
  const { server, ada, ben, groupId } = await walkers();
  const { message } = await ada.groupActions.write({ groupId, text: "At eight?" });
  await backUp(ada);
  await ada.goOffline();

  const next = await signInOnNewPhone(server, ada, ada.pin);
  expect(await next.restoreFromActiveSource()).toBe(true);
  await next.transport.InitSocket();
  // The message must be back to "waits" before Ben joins. Were he to join first, this would be the
  // case of the test above, in which nothing leaves by itself.
  await eventually(() => stateOn(next, message)).toBe("waits");
  await joinWhenInvited(ben, groupId);
  // The exact list also rules out a second copy.
  await eventually(() => wordsOn(ben, groupId)).toEqual(["At eight?"]);
  await eventually(() => stateOn(next, message)).toBe("sent");
});

test("nor does it reach somebody who was invited after those for whom it was written had declined", async () => {
  const { server, ada, ben, groupId } = await walkers();
  const cleo = await openBackupPhone(server, "Cleo");
  await befriend(ada, cleo);
  const { message } = await ada.groupActions.write({ groupId, text: "At eight, Ben?" });
  await backUp(ada);
  // Ben can decline only what has reached him, so his phone has to know the group first.
  await eventually(async () => (await groupOn(ben, groupId))?.users).toContain(ben.userNumber);
  await ben.groupActions.decline(groupId);
  // The decline comes after the backup, so the snapshot still has the message from before it. Cleo
  // is invited only once Ada's phone has heard of it.
  await eventually(() => stateOn(ada, message)).toBe("not delivered");
  await ada.groupActions.invite(groupId, [cleo.userNumber]);
  await ada.goOffline();

  const next = await signInOnNewPhone(server, ada, ada.pin);
  expect(await next.restoreFromActiveSource()).toBe(true);
  await next.transport.InitSocket();
  await joinWhenInvited(cleo, groupId);
  await sayIn(groupId, next, "Hi Cleo");
  await eventually(() => wordsOn(cleo, groupId)).toEqual(["Hi Cleo"]);
  expect(await stateOn(next, message)).toBe("not delivered");
});

test("nor does it leave an earlier phone by itself once the account has returned there", async () => {
  const { server, ada, ben, groupId } = await walkers();
  const { message } = await ada.groupActions.write({ groupId, text: "At eight?" });
  await backUp(ada);
  await ada.goOffline();
  await joinWhenInvited(ben, groupId);
  const next = await signInOnNewPhone(server, ada, ada.pin);
  expect(await next.restoreFromActiveSource()).toBe(true);
  await backUp(next);
  await next.goOffline();

  // The old phone has kept its own row, which still waits. Restoring over it has to end that
  // before InitSocket, or the message would go to Ben, who has joined meanwhile.
  expect(await stateOn(ada, message)).toBe("waits");
  ada.line.restore();
  await signInOn(ada, ada);
  expect(await ada.restoreFromActiveSource()).toBe(true);
  await ada.transport.InitSocket();
  await sayIn(groupId, ada, "I found my phone");
  await eventually(() => wordsOn(ben, groupId)).toEqual(["I found my phone"]);
  expect(await stateOn(ada, message)).toBe("not delivered");
});

test("nor does an earlier phone send what its author has erased on the later one since the last backup, or said otherwise", async () => {
  const { server, ada, ben, groupId } = await walkers();
  const [erased, takenBack, typo] = [
    await ada.groupActions.write({ groupId, text: "Without Cleo" }),
    await ada.groupActions.write({ groupId, text: "Nor Max" }),
    await ada.groupActions.write({ groupId, text: "At eihgt?" }),
  ];
  await backUp(ada);
  await ada.goOffline();
  const next = await signInOnNewPhone(server, ada, ada.pin);
  expect(await next.restoreFromActiveSource()).toBe(true);
  await next.transport.InitSocket();
  // Backed up before the three changes, so that the snapshot holds the messages as first written
  // and only the journal knows better.
  await backUp(next);
  await next.groupActions.eraseForMe(groupId, [erased.message]);
  await next.groupActions.eraseForEveryone(groupId, [takenBack.message]);
  await next.groupActions.edit(typo.message, "At eight?");
  const { readPendingChanges } = await import("../journal/file");
  const journal = async () => JSON.stringify(await readPendingChanges(ada.userNumber));
  // The edit is made last, so its text in the pending changes is the sign that they can be
  // uploaded.
  await eventually(journal).toContain("At eight?");
  await next.backup.uploadAsAppIsLeft(ada.userNumber);
  await next.goOffline();

  ada.line.restore();
  await signInOn(ada, ada);
  expect(await ada.restoreFromActiveSource()).toBe(true);
  // Checked before the socket opens: the restore itself has to drop the two messages and correct
  // the third, since Ben gets whatever is left as soon as he joins.
  expect(await wordsOn(ada, groupId)).toEqual(["At eight?"]);
  await ada.transport.InitSocket();
  await joinWhenInvited(ben, groupId);
  await eventually(() => wordsOn(ben, groupId)).toEqual(["At eight?"]);
});

/**
 * Fails downloads of the journal alone; the snapshot and all other keys still go to the real
 * method, which is taken out before the spy replaces it. The failure is returned as a status, not
 * thrown.
 */
function loseJournal({ device: { backupFiles } }: BackupPhone): void {
  const { downloadBackupFile } = backupFiles;
  vi.spyOn(backupFiles, "downloadBackupFile").mockImplementation(async (from, ...rest) =>
    from.key.endsWith(BACKUP_TRAIL_OBJECT)
      ? { status: "failed", data: "no connection" }
      : downloadBackupFile(from, ...rest),
  );
}

// A new phone has only the snapshot to go by, while the earlier one also has its own row that
// waits. Neither can learn of the erasure, so both must hold the message back.
test.each(["a new", "an earlier"])(
  "nor do first words leave %s phone that doesn't know yet what was erased since the backup",
  async (which) => {
    const { server, ada, ben, groupId } = await walkers();
    const { message } = await ada.groupActions.write({ groupId, text: "Without Cleo" });
    await backUp(ada);
    await ada.goOffline();
    const later = await signInOnNewPhone(server, ada, ada.pin);
    expect(await later.restoreFromActiveSource()).toBe(true);
    await later.transport.InitSocket();
    await eventually(() => stateOn(later, message)).toBe("waits");
    // Here the message still waits, so this snapshot would have it sent. The erasure that follows
    // is in the journal only.
    await backUp(later);
    await later.groupActions.eraseForMe(groupId, [message]);
    await later.backup.uploadAsAppIsLeft(ada.userNumber);
    await later.goOffline();

    ada.line.restore();
    const next = which === "a new" ? await signInOnNewPhone(server, ada, ada.pin) : ada;
    if (next === ada) await signInOn(ada, ada);
    // Has to come before the restore, which is what asks for the journal.
    loseJournal(next);
    expect(await next.restoreFromActiveSource()).toBe(true);
    await next.transport.InitSocket();
    await joinWhenInvited(ben, groupId);
    await sayIn(groupId, next, "Hi");
    await eventually(() => wordsOn(ben, groupId)).toEqual(["Hi"]);
    expect(await stateOn(next, message)).toBe("not delivered");
  },
);
