/** Whoever is blocked is told so, but may not learn by anything that he tries when the other one is here. */
import { connect, server, withAdaAndBob } from "@testing/raw/adaAndBob";
import { signUpRaw } from "@testing/raw/rawApi";
import { rawEnvelope } from "@testing/raw/rawSocket";
import { type Suggest, samplesOf } from "@testing/samples";
import { expect, test } from "vitest";
import { createChatID } from "@/wire/chatId";
import { typesWith } from "@/wire/messageTypes";

// Both tests send event after event. With limits on, an answer would depend on how many went
// before it, and not on how the two stand.
withAdaAndBob({ limitsOff: "all" });

/**
 * With nothing set, Dan is a friend who is away. isBlocked means that he has blocked Eve, and
 * isHere that he is connected.
 */
interface Standing {
  isBlocked?: boolean;
  isHere?: boolean;
  hideDS?: boolean;
}

/** Eve and her friend Dan, who stands to her like that. */
async function eveAndDan({ isBlocked, isHere, hideDS = true }: Standing) {
  const { contacts, conversations, accounts } = server.store;
  // Both get the same name, so it makes no difference to any answer which of them becomes Eve
  // below.
  const [one, other] = [await signUpRaw(server, "Dan"), await signUpRaw(server, "Dan")];
  // Some answers go by the order of the two numbers.
  const [eve, dan] = one.number < other.number ? [one, other] : [other, one];
  const chatId = createChatID(eve.number, dan.number);
  contacts.befriend(eve.number, dan.number, "Dan");
  contacts.befriend(dan.number, eve.number, "Eve");
  conversations.open(eve.number, dan.number);
  accounts.update(dan.number, { hideDS });
  if (isBlocked) contacts.block(dan.number, eve.number);
  // Dan connects first, so that he is already here when Eve is greeted.
  if (isHere) await connect(dan);
  const socket = await connect(eve);

  /** Without the names and times, in which any two worlds differ. */
  const plain = (told: unknown) =>
    [chatId, eve.number, dan.number, eve.udid]
      .reduce((text, name, at) => text.replaceAll(name, `#${at}`), JSON.stringify(told))
      .replace(/\d{13,}(\.\d+)?|20\d\d-[-\d]+T[:.\d]+Z/g, "then");

  /** What comes back to Eve for it. */
  async function echoOf(event: string, payload: unknown): Promise<string> {
    // Drops what earlier events have left, so that the echo holds only what this one brings: first
    // the answer, then whatever arrives until the line is quiet.
    socket.heard.splice(0);
    const answer = await socket.ask(event, payload);
    await socket.settle();
    return plain([answer, ...socket.heard]);
  }
  return { eve, dan, chatId, echoOf };
}

test.each([true, false])(
  "a message is answered as that of a friend while the other is away, who shows what reaches him: %s",
  async (hideDS) => {
    async function echoes(standing: Standing): Promise<Record<string, string>> {
      const { eve, dan, echoOf } = await eveAndDan({ hideDS, ...standing });
      const heard: Record<string, string> = {};
      // Counts up with each message, so that none is taken for a repeat of another.
      let created = Date.now();
      for (const type of typesWith("relayed")) {
        for (const sealedFor of [undefined, "key of Dan", "another key"]) {
          const envelope = rawEnvelope(eve.number, dan.number, { created: `${created++}`, type });
          heard[`${type}, ${sealedFor}`] = await echoOf("chatConfig", { ...envelope, sealedFor });
        }
      }
      return heard;
    }
    // Each call makes a new pair of people. The keys name type and seal, so a failure shows which
    // message gives him away.
    expect(await echoes({ isBlocked: true, isHere: true })).toEqual(await echoes({}));
  },
);

test("no event tells whether the other is here", async () => {
  async function echoes(isHere: boolean): Promise<Record<string, string>> {
    const { dan, chatId, echoOf } = await eveAndDan({ isBlocked: true, isHere });
    // Offers values by the name of a field, so that the samples point at Dan and at the chat with
    // him. Made-up values would mostly be turned down before his presence could matter.
    const suggest: Suggest = (name) => [
      ...(/^(chat|conversation)Id$/.test(name) ? [chatId] : []),
      // With its own id, Eve's device would sign itself out.
      ...(/udid/i.test(name) ? ["another"] : []),
      ...(/number|friend|^to$|userId|sender|receiver|admin/i.test(name) ? [dan.number] : []),
      ...["1", 1, true, "some.name"],
    ];
    const heard: Record<string, string> = {};
    for (const { name, shape } of server.socketEvents) {
      const samples = shape ? samplesOf(shape, suggest) : [];
      for (const [at, sample] of samples.entries()) {
        heard[`${name} ${at}`] = await echoOf(name, sample);
      }
    }
    return heard;
  }
  const whileHere = await echoes(true);
  // Without this, two empty records would be equal and the test would pass having tried nothing.
  expect(Object.keys(whileHere).length).toBeGreaterThan(server.socketEvents.length);
  expect(whileHere).toEqual(await echoes(false));
});
