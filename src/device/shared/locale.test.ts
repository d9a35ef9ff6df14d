/*
 * Checks the language, region and clock format read from a tag; "de" names no region, so its "DE"
 * comes from the likely one.
 */
import { expect, test } from "vitest";
import { clockFormatOf, languageOf, regionOf } from "./locale";

test.each([
  ["en-US", "en", "US", false, "MM/dd/yyyy"],
  ["de", "de", "DE", true, "dd/MM/yyyy"],
  ["zh-CN", "zhs", "CN", true, "yyyy/MM/dd"],
  ["zh-TW", "zht", "TW", false, "yyyy/MM/dd"],
])("%s", (tag, language, region, timeFormat, timeZone) => {
  expect([languageOf(tag), regionOf(tag)]).toEqual([language, region]);
  expect(clockFormatOf(tag)).toEqual({ timeFormat, timeZone });
});
