/*
 * Checks which push addresses the server agrees to call, with the default hosts and with an
 * operator's own.
 */
import { expect, test } from "vitest";
import { readSettings } from "../settings";
import { isAmong } from "./hosts";

const OWN = "http://127.0.0.1:8090";

// In the fifth address the known name is only a user name, and the host is 127.0.0.1.
// "evilpush.apple.com" fails because the wildcard keeps its dot: ".push.apple.com".
test.each([
  ["https://fcm.googleapis.com/fcm/send/a", true],
  ["https://web.push.apple.com/a", true],
  ["http://fcm.googleapis.com/a", false],
  ["https://fcm.googleapis.com:8443/a", false],
  ["https://fcm.googleapis.com@127.0.0.1/a", false],
  ["https://me@fcm.googleapis.com/a", false],
  ["https://fcm.googleapis.com.example.org/a", false],
  ["https://evilpush.apple.com/a", false],
  ["http://127.0.0.1:4600/", false],
  ["file:///etc/passwd", false],
  ["", false],
])("%s may be called: %s", (address, isAllowed) => {
  expect(isAmong(readSettings({}).pushHosts, address)).toBe(isAllowed);
});

test("an operator names other services, or none", () => {
  const hostsOf = (YARVO_PUSH_HOSTS: string) => readSettings({ YARVO_PUSH_HOSTS }).pushHosts;
  // An origin must match whole, which lets plain HTTP and an unusual port through.
  expect(isAmong(hostsOf(`push.example.org, ${OWN}`), `${OWN}/a`)).toBe(true);
  expect(hostsOf("none")).toEqual([]);
  expect(() => hostsOf(`${OWN}/path`)).toThrow(/YARVO_PUSH_HOSTS/);
});
