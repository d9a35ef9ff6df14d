/*
 * Runs the posting command as a process of its own, against the data folder of a live test server,
 * and compares both what it prints and what reaches the phones. The two sides meet only in the
 * database, which is why a post can also be made while the server is paused.
 */
import { execFile } from "node:child_process";
import { promisify } from "node:util";
import {
  ada,
  bob,
  connect,
  eventually,
  server,
  waitingFor,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import { signUpRaw } from "@testing/raw/rawApi";
import { expect, test } from "vitest";
import { createChatID } from "@/wire/chatId";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";

withAdaAndBob();

/** The command as its operator runs it, beside the server. */
async function post(...words: string[]): Promise<string> {
  const args = ["--import", "tsx", "server/officialPost.ts", ...words];
  const env = { ...process.env, YARVO_DATA: server.dataFolder };
  const run = promisify(execFile)(process.execPath, args, { env });
  // Either way this resolves to text, so a test can compare a failure like any other answer.
  // Refused arguments are explained on stderr, an undelivered post on stdout with exit code 1.
  return run.then(
    ({ stdout }) => stdout.trim(),
    ({ stderr, stdout }) => `failed: ${stderr || stdout}`.trim(),
  );
}

test("an official account's message reaches a phone that is on, and one that is off", async () => {
  const phone = await connect(ada);
  const words = ["--button", "WHATS_NEW", "--label", "Have a look", "See https://example.com"];
  expect(await post("--to", "all", ...words)).toBe("Sent to 2 accounts.");

  const user = OFFICIAL_NUMBERS.marketing;
  const message = {
    ...{ type: "text", user, conversationId: createChatID(user, ada.number) },
    content: '{"text":"See https://example.com","action":"WHATS_NEW","buttonText":"Have a look"}',
  };
  await eventually(() => phone.payloadsOf("chatConfig")).toMatchObject([{ message }]);
  const chat = { conversation: { chatId: message.conversationId } };
  expect(phone.payloadsOf("convoConfig")).toMatchObject([chat]);
  expect(await waitingFor(bob)).toMatchObject([{ content: message.content }]);
});

test("who wants no news is left out of them, and hears what is for him alone", async () => {
  // Ada declines news and Eve has no device left, so of the three accounts only Bob's is served.
  const { accounts, contacts, devices } = server.store;
  accounts.update(ada.number, { enableMkt: false });
  const eve = await signUpRaw(server, "Eve");
  devices.remove({ account: eve.number, udid: eve.udid });
  expect(await post("--to", "all", "News")).toBe(
    "Sent to 1 account. Left out: 1 account without a wish for news, 1 account on no phone.",
  );
  // The wish for no news counts for posts to all, not for one addressed to her alone.
  expect(await post("--to", ada.number, "Your question")).toMatch(/^Sent to \d{3} \d{3} \d{3}\.$/);
  contacts.block(ada.number, OFFICIAL_NUMBERS.marketing);
  expect(await post("--to", ada.number, "Another")).toMatch(/^failed: Not sent: .* has blocked/);
});

test("what is posted while the server is down goes out once it is back", async () => {
  await server.pause();
  // The command gives up waiting after its five seconds, but a post that still waits is no
  // failure: no "failed:" stands in front.
  expect(await post("--to", bob.number, "Welcome back")).toMatch(/^Not sent yet/);
  await server.resume();
  await eventually(() => waitingFor(bob)).toMatchObject([{ content: '{"text":"Welcome back"}' }]);
});
