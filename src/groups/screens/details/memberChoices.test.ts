/*
 * Checks that viewing a profile navigates with the person himself, even if he isn't among the
 * contacts.
 */
import { withFreshDatabase } from "@testing/database";
import { watchOutputs } from "@testing/outputs";
import { expect, test } from "vitest";
import { toChatDetails } from "@/wire/records/conversation";
import { friendFrom } from "@/wire/records/friend";
import { MEMBER_CHOICES } from "./memberChoices";

withFreshDatabase();

test("the profile opens also of a member who isn't a contact", async () => {
  const { moves } = await watchOutputs();
  const stranger = friendFrom({ userNumber: "555000111", userAlias: "Walker" });
  await MEMBER_CHOICES.VIEW_PROFILE.run(toChatDetails({}), stranger);
  // `toMatchObject` allows further params, such as the `otherUserNumber` that is sent along.
  expect(moves).toMatchObject([{ routeName: "chatViewDetails", params: { otherUser: stranger } }]);
});
