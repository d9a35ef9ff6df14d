import { own, received } from "@testing/messages";
import { expect, test } from "vitest";
import { type MessageDraft, messageFrom } from "@/wire/records/message";
import { type News, newsAfter } from "./news";

const theirs = (id: number) => ({ ...messageFrom(received(id)), id });
const mine = (id: number, fields?: Partial<MessageDraft>) => ({
  ...messageFrom(own(id, fields)),
  id,
});

test("each arrival and each refusal is told once, also when what came after it has gone", () => {
  let news: News = { upTo: 1, arrived: null, isRefused: false };
  const told = [
    theirs(1),
    theirs(2),
    mine(3),
    theirs(2),
    null,
    mine(4),
    mine(4, { isMessageDelivered: false }),
    mine(4),
    theirs(5),
  ].map((newest) => {
    const last = news;
    news = newsAfter(last, newest);
    if (news === last) return "";
    return news.isRefused ? "refused" : (news.arrived?.id ?? "silent");
  });
  expect(told).toEqual(["", 2, "silent", "", "", "silent", "refused", "silent", 5]);
});
