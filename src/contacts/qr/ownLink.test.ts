/*
 * Runs one account on two linked devices against a test server and follows its QR link through
 * creation, replacement and failure. The steps build on each other: `first` and `second` are
 * compared again later, so their order matters.
 */
import { eventually } from "@testing/phones/chatting";
import { linkDevice, load, server, withServer } from "@testing/phones/controlling";
import { openMessenger } from "@testing/phones/messenger";
import { dropRequests } from "@testing/phones/signIn";
import { expect, test } from "vitest";

withServer();

test("a new code reaches the other device with its time, and a failed reset keeps the old one", async () => {
  // Adds the functions of `ownLink` to what the phone loads, so that they can be called on `ada`.
  const ada = await openMessenger(server, "Ada", {
    load: async () => ({ ...(await load()), ...(await import("./ownLink")) }),
  });
  const tablet = await linkDevice(ada);
  const linkOn = ({ corvelService }: typeof tablet) => corvelService.get().qrLink;

  await ada.obtainLink();
  const first = linkOn(ada);
  expect(first).toMatch(/\/invite\//);
  // This link was made without a time, so it may be replaced at once.
  expect(ada.resetTimeOf(ada.corvelService.get())).toBeLessThan(ada.getAccurateTime());
  await eventually(() => linkOn(tablet)).toBe(first);

  await ada.resetLink();
  const second = linkOn(ada);
  expect(second).not.toBe(first);
  const resetTime = ada.resetTimeOf(ada.corvelService.get());
  expect(resetTime).toBeGreaterThan(ada.getAccurateTime());
  await eventually(() => linkOn(tablet)).toBe(second);
  expect(ada.resetTimeOf(tablet.corvelService.get())).toBe(resetTime);

  await server.pause();
  await expect(ada.resetLink()).rejects.toThrow();
  await server.resume();
  expect(linkOn(ada)).toBe(second);

  // Puts the outdated link back on this device alone. Asking again must bring the server's current
  // one.
  await ada.corvelService.set({ qrLink: first });
  await ada.obtainLink();
  expect(linkOn(ada)).toBe(second);

  // The old code is void, though the answer that says so was lost.
  const mend = dropRequests("GET users/reset", "back");
  await expect(ada.resetLink()).rejects.toThrow();
  mend();
  // The rejected reset asks for the link again in the background, so the change arrives only some
  // time after the connection is mended.
  await eventually(() => linkOn(ada)).not.toBe(second);
});
