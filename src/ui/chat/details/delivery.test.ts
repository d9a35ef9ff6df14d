/*
 * Checks which times the delivery steps show, and how a member's report is read before and after a
 * failed delivery.
 */
import { expect, test } from "vitest";
import { messageFrom } from "@/wire/records/message";
import { deliverySteps, memberStatus } from "./delivery";

// The created of "1" gives the first time, which stays even after a failure. The first two cases
// also need messageFrom to count a message as delivered by default.
test.each([
  [{ sentTime: 2, deliveredTime: 3 }, [1, 2, 3]],
  [{ sentTime: 2 }, [1, 2, null]],
  [{ sentTime: 2, deliveredTime: 3, isMessageDelivered: false }, [1, null, null]],
  [{ sentTime: 2, deliveredTime: 3, isMediaDeliveryFailed: true }, [1, null, null]],
])("a message with %o shows the times %o", (fields, times) => {
  const steps = deliverySteps(messageFrom({ created: "1", ...fields }));
  expect(steps.map(({ time }) => time)).toEqual(times);
});

// The second column is without a failure, the third with one.
test.each([
  ["pendingDownloads", "delivered", "delivered"],
  ["sent", "sent", "failed"],
  ["remainingDeliveredTo", "sent", "failed"],
  ["anything else", "sent", "delivered"],
])("a member's report %s reads %s, and %s once the delivery has failed", (report, ...marks) => {
  expect([memberStatus(report, false), memberStatus(report, true)]).toEqual(marks);
});
