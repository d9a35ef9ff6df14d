import { LIMITS } from "@server/limits";
import { createLimiter } from "@server/security/limiter";
import { expect, test } from "vitest";
import { countTold, mayTellAll } from "./pace";

const KB = 1024;
const ADDRESS = "203.0.113.1";
const READER = "300000000";

test("however many flood somebody, a neighbour of theirs still says a few words to him, and others elsewhere more", () => {
  const limiter = createLimiter({ limits: {}, limitsOff: null });
  const words = (kilobytes: number) => ["x".repeat(kilobytes * KB - 10)];
  const maySay = (kilobytes: number, address = ADDRESS) =>
    mayTellAll({ limiter }, { account: "Ada", address }, [READER], words(kilobytes));
  for (let index = 0; index < 1000; index++) {
    countTold({ limiter }, { account: `Eve ${index}`, address: ADDRESS }, [READER], words(5));
  }
  expect([1, 3].map((kilobytes) => maySay(kilobytes))).toEqual([true, false]);
  expect(maySay(LIMITS.textKb.most, "198.51.100.1")).toBe(true);
});

test("whoever is flooded from many networks silences none of his groups", () => {
  const limiter = createLimiter({ limits: {}, limitsOff: null });
  const photo = ["x".repeat(50 * KB)];
  const others = ["300000001", "300000002"];
  const flood = (to: string[]) => {
    for (let index = 0; index < 20; index++) {
      countTold({ limiter }, { account: `Eve ${index}`, address: `198.51.${index}.1` }, to, photo);
    }
  };
  const mayPost = () =>
    mayTellAll({ limiter }, { account: "Ada", address: ADDRESS }, [READER, ...others], photo);
  flood([READER]);
  expect(mayPost()).toBe(true);
  flood(others);
  expect(mayPost()).toBe(false);
});
