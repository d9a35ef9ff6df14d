import type { Locator } from "playwright-core";
import type { Phone } from "../harness/phone";
import { frontScreen } from "./accounts";
import { chatScreen, enterChat, messageField } from "./chats";

/** From any tab of the home screen to the new group's chat. The members are contacts, by their numbers. */
export async function createGroup(
  phone: Phone,
  name: string,
  members: readonly string[],
): Promise<void> {
  await phone.page.getByTestId("tab_messages").click();
  await phone.page.getByRole("button", { name: "New group" }).first().click();
  await phone.page.getByRole("textbox", { name: "Group name" }).fill(name);
  await phone.page.getByRole("button", { name: "Next" }).click();
  for (const member of members) {
    await phone.page.getByTestId(`createGroup_${member}`).first().click();
  }
  await phone.page.getByRole("button", { name: "Create", exact: true }).click();
  await enterChat(phone);
}

/** The footer that an outsider sees in place of the field for messages. */
export const groupFooter = (phone: Phone): Locator => chatScreen(phone).getByTestId("groupFooter");

export async function answerGroup(phone: Phone, answer: string): Promise<void> {
  await groupFooter(phone).getByRole("button", { name: answer }).click();
}

/** Adds a mention of the member behind the text in the field. */
export async function mention(phone: Phone, name: string): Promise<void> {
  await messageField(phone).press("End");
  await phone.page.keyboard.type("@");
  await phone.page.getByTestId("mentionModal_FlatList_1").getByRole("button", { name }).click();
}

export async function openGroupDetails(phone: Phone): Promise<Locator> {
  await chatScreen(phone).getByTestId("groupHeader_View_1").click();
  const details = frontScreen(phone, "groupDetailModal");
  await details.waitFor();
  return details;
}

/** Chooses one of the actions for a member on the group's page. */
export async function aboutMember(phone: Phone, member: string, option: string): Promise<void> {
  const details = frontScreen(phone, "groupDetailModal");
  await details.getByTestId(`groupUser_${member}`).click();
  await phone.page.getByRole("button", { name: option }).click();
}
