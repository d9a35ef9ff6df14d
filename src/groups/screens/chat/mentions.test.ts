/*
 * Each row gives a typed text, the text to send and the numbers it mentions; BEN before ANN shows
 * that these come in order of appearance, not in the order of the members.
 */
import { expect, test } from "vitest";
import { encodeMentions } from "./mentions";

const ANN = "100000001";
const BEN = "100000002";

test.each([
  [`Hi @${BEN} and @${ANN}!`, `Hi @{${BEN}} and @{${ANN}}!`, [BEN, ANN]],
  [`@${ANN} @${ANN}`, `@{${ANN}} @{${ANN}}`, [ANN]],
  ["Write to ann@example.org", "Write to ann@example.org", []],
  [`My number is ${ANN}`, `My number is ${ANN}`, []],
  ["@300000003 isn't here", "@300000003 isn't here", []],
  [`@${ANN}5`, `@${ANN}5`, []],
])(
  "%j names the members that follow an @, and changes nothing else",
  (text, encoded, mentioned) => {
    expect(encodeMentions(text, [ANN, BEN])).toEqual({ text: encoded, mentioned });
  },
);
