/*
 * Checks that a new text isn't held up by older messages waiting in other chats. A helper swaps
 * the global `fetch` for one that stalls look-ups of given numbers, while the test writes to
 * somebody else.
 */
import { eventually, textsOf, twoFriends } from "@testing/phones/chatting";
import { signUpRaw } from "@testing/raw/rawApi";
import { onTestFinished, test } from "vitest";

/** Keeps from the phone what the server says of these people, until the test ends. */
function holdLookUpsOf(numbers: string[]): { asked: Set<string> } {
  const { fetch } = globalThis;
  const asked = new Set<string>();
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  globalThis.fetch = async (input, init) => {
    const { searchParams } = new URL(String(input));
    const number = searchParams.get("friendNumber") ?? "";
    if (numbers.includes(number)) {
      // Noted before the wait, so `asked` counts look-ups that have begun, though none is answered
      // yet.
      asked.add(number);
      await released;
    }
    return fetch(input, init);
  };
  onTestFinished(() => {
    // Without this, look-ups still stalled at the end would never settle.
    release();
    globalThis.fetch = fetch;
  });
  return { asked };
}

test("a text passes the chats in which many others wait", async () => {
  const { server, ada, ben } = await twoFriends();
  const others = await Promise.all(
    Array.from({ length: 6 }, (_, at) => signUpRaw(server, `P${at}`)),
  );
  const numbers = others.map(({ number }) => number);
  for (const number of numbers) await ada.getChangedFriend(number);
  await ada.goOffline();
  for (const to of numbers) await ada.sendText({ to, text: "from the tunnel" });

  const { asked } = holdLookUpsOf(numbers);
  await ada.goOnline();
  // Waits for at least two stalled numbers, as many as `fewAtOnce` in pending.ts is given lanes.
  await eventually(() => asked.size).toBeGreaterThan(1);
  await ada.sendText({ to: ben.userNumber, text: "here I am" });
  await eventually(() => textsOf(ben, ada)).toEqual(["here I am"]);
});
