import { ME, withFreshDatabase } from "@testing/database";
import { GROUP, own } from "@testing/messages";
import { expect, test } from "vitest";
import { toChatDetails } from "@/wire/records/conversation";
import { messageFrom } from "@/wire/records/message";
import { createGroupSession } from "./kind";

withFreshDatabase();

test("a message can be changed while a card waits to be sent", () => {
  const groupDetail = toChatDetails({ chatId: GROUP, admin: [ME], chatContainIDs: [ME] });
  const { kind, get, set, edit } = createGroupSession({ groupDetail, messages: [] });
  set({ pendingContact: {} });
  edit(messageFrom(own(0)));
  expect(kind.footerFace(get())).toBe("composer");
  edit(null);
  expect(kind.footerFace(get())).toBe("contactCard");
});
