/*
 * Plays out the life of groups on up to four phones: invitations, mentions, admin rights,
 * pictures, links, leaving and the end of a group. What one phone does is checked on the others,
 * and before something is said to be missing, another phone is usually waited for to show that the
 * news has gone round. The long test is one chain, in which rights, names and open pages from
 * early steps are needed by later ones. The shorter tests each set up a world of their own for one
 * conflict, such as a picture picked during a save.
 */
import type { Route } from "playwright-core";
import { expect, test } from "vitest";
import { formatNumber } from "@/wire/numbers";
import { openWorld, type Phone } from "../harness";
import { enterPin, frontScreen, PIN, register, unlock } from "../steps/accounts";
import {
  chatScreen,
  enterChat,
  leaveChat,
  leaveProfile,
  messageField,
  messageRow,
  openChat,
  shownTexts,
  tapBanner,
  write,
} from "../steps/chats";
import { addFriend, openFriends } from "../steps/friends";
import {
  aboutMember,
  answerGroup,
  createGroup,
  groupFooter,
  mention,
  openGroupDetails,
} from "../steps/groups";
import { isDrawn } from "../steps/media";
import { bubble, chooseAction, react } from "../steps/messageActions";
import { fixture, pick } from "../steps/picking";
import { dismiss, openSetting, returnWith } from "../steps/settings";

/**
 * Rows in the list are found by names that begin with this, so it goes into regular expressions as
 * it stands and must hold no special characters.
 */
const GROUP = "Sunday climbers";

/**
 * Screens lie on top of one another and each may have its own Back, so the last in the page is
 * taken.
 */
const back = (phone: Phone) => phone.page.getByRole("button", { name: "Back" }).last().click();

/** It saves itself, also when it is closed at once. */
async function writeNote(phone: Phone, before: string, text: string): Promise<void> {
  await phone.page.getByRole("button", { name: "Chat options" }).click();
  await phone.page.getByRole("menuitem", { name: "Private notes" }).click();
  const note = phone.page.getByTestId("groupNotes");
  const field = note.getByRole("textbox");
  // The earlier text is checked before it is replaced. A second call thus proves that the first
  // one's note was saved.
  expect(await field.inputValue()).toBe(before);
  await field.fill(text);
  await note.getByRole("button", { name: "Close" }).click();
  await note.waitFor({ state: "detached" });
}

/** On a group's page. It isn't saved yet. */
async function pickPicture(phone: Phone): Promise<void> {
  await phone.page.getByRole("button", { name: "Group picture" }).click();
  // Ends with the picture chosen but unsaved, which the callers need: they save it, leave it or
  // let something come between.
  await pick(phone, () => phone.page.getByText("Choose a photo").click(), fixture("sideways.jpg"));
  await phone.tap("Use Photo");
}

test("a picture that an admin picks while another is being saved is still to be saved", async () => {
  const { ada, bens } = await openFriends();
  await createGroup(ada, GROUP, [bens]);
  const page = await openGroupDetails(ada);
  await pickPicture(ada);
  const save = page.getByRole("button", { name: "Save", exact: true });
  // The second chooser is opened before the first picture is saved, and is answered only while
  // that saving is under way.
  await ada.page.getByRole("button", { name: "Group picture" }).click();
  // The waiting for the chooser has to begin before the click, or the event could pass unheard.
  const [picker] = await Promise.all([
    ada.page.waitForEvent("filechooser"),
    ada.page.getByText("Choose a photo").click(),
  ]);
  // Each upload is caught and held here, since the handler neither continues nor answers it. The
  // first stays in the air until it is let go below.
  const uploads: Route[] = [];
  await ada.page.route(/groupprofile/, (route) => void uploads.push(route));
  await save.click();
  await expect.poll(() => uploads).toHaveLength(1);
  // The second picture arrives while the first upload is still held. The Save button must then be
  // there again.
  await picker.setFiles(fixture("sideways.jpg"));
  await ada.tap("Use Photo");
  await save.waitFor();
  // The listening starts before the request is let go, so that a quick answer isn't missed.
  const answer = ada.page.waitForResponse(/groupprofile/);
  await uploads[0]?.continue();
  await answer;
  // The first is told of, and shows, before the second can be lost.
  await isDrawn(page.getByRole("button", { name: "Group picture" }));
  await save.click();
  // A second request proves that the later picture was sent too, and didn't pass for saved along
  // with the first.
  await expect.poll(() => uploads).toHaveLength(2);
});

test("four people meet in a group, some of them away, and an admin has the say", async () => {
  const world = await openWorld();
  const [ada, ben, eva, max] = await Promise.all([
    world.phone("phone-a"),
    world.phone("phone-b", { theme: "light" }),
    world.phone("phone-c"),
    world.phone("phone-d"),
  ]);
  const names = ["Ada", "Ben", "Eva", "Max"];
  // The numbers come back in the order of the phones, however long each registration takes: a is
  // Ada's, b Ben's, c Eva's and d Max's. The empty defaults only satisfy the types.
  const [a = "", b = "", c = "", d = ""] = await Promise.all(
    [ada, ben, eva, max].map((phone, place) => register(phone, names[place] ?? "")),
  );
  for (const friend of [
    { name: "Ben", number: b },
    { name: "Eva", number: c },
  ]) {
    await addFriend(ada, friend, { askBack: false });
  }
  // Only contacts may invite them.
  for (const phone of [ben, eva]) {
    await addFriend(phone, { name: "Ada", number: a }, { askBack: false });
  }
  // Ben files Eva under another name than her own. Near the end, his list of members has to show
  // this one.
  await addFriend(ben, { name: "Evita", number: c }, { askBack: false });

  // Eva is away while the group begins, and finds it when she is back.
  await eva.kill();
  // Max is left out here, because he comes by the link later.
  await createGroup(ada, GROUP, [b, c]);
  await write(ada, "Who brings the rope?");
  await ada.sees(/^Nobody else is in this group/);
  await openChat(ben, GROUP);
  await answerGroup(ben, "Accept");
  await messageRow(ben, "Who brings the rope?").waitFor();
  // The notice was there while the invited hadn't answered. It goes once Ben has accepted.
  await ada.noLongerSees(/^Nobody else is in this group/);
  await write(ben, "I do.");
  await messageRow(ada, "I do.").waitFor();
  await writeNote(ada, "", "Ropes: Ben");
  await writeNote(ada, "Ropes: Ben", "Ropes: Ben. Car: Eva");
  await eva.start();
  await unlock(eva);
  await openChat(eva, GROUP);
  await answerGroup(eva, "Accept");
  await messageRow(ada, "Eva joined the group").waitFor();

  // Each mention leads to its own person, also where somebody stands there twice.
  await messageField(ada).fill("Ask ");
  for (const name of ["Ben", "Eva", "Ben"]) await mention(ada, name);
  // The field's own value is written on, because the mentions stand in it already.
  await write(ada, `${await messageField(ada).inputValue()}again`);
  // The first mention is skipped by the place + 1: place 0 is the second mention, Eva, and place 1
  // the third, Ben again. The number on the opened profile tells whose it is.
  for (const [place, number] of [c, b].entries()) {
    await bubble(ada, "Ask @Ben @Eva @Ben again")
      .getByRole("button", { name: /^@/ })
      .nth(place + 1)
      .click();
    await frontScreen(ada, "chatViewDetails").getByText(formatNumber(number)).first().waitFor();
    await leaveProfile(ada);
  }
  // On Ben's own phone his mention leads to his own profile, which he can edit.
  await bubble(ben, "Ask @Ben @Eva @Ben again").getByText("@Ben").last().click();
  await frontScreen(ben, "editProfile").waitFor();
  await back(ben);

  // What is written while she is away again reaches her once, in order, with its changes.
  await eva.kill();
  await write(ada, "At eight?");
  await write(ben, "At nine!");
  await messageRow(ada, "At nine!").waitFor();
  await react(ada, "At nine!", "Like");
  await chooseAction(ada, "At eight?", "Edit");
  await messageField(ada).fill("At half past eight?");
  await ada.tap(/^(Send|Save)/);
  await messageRow(ben, "At half past eight?").waitFor();
  await write(ben, "Never mind");
  await chooseAction(ben, "Never mind", "Erase");
  await ben.page.getByRole("button", { name: "Erase for everyone" }).click();
  await messageRow(ada, "This message was erased").waitFor();
  await eva.start();
  await unlock(eva);
  await openChat(eva, GROUP);
  // All four wordings are looked for, the replaced and the erased one too, so that the answer
  // shows both what came and what didn't.
  const texts = ["At eight?", "At half past eight?", "At nine!", "Never mind"];
  // The edited text keeps the place of the old one before "At nine!", though the edit was made
  // after it. The erased message doesn't show its words.
  await expect.poll(() => shownTexts(eva, texts)).toEqual(["At half past eight?", "At nine!"]);
  await bubble(eva, "At nine!").getByTestId("reactionOnMessage").waitFor();

  // Its only admin can't go, and is led to where another is named.
  await leaveChat(ada);
  // The pattern is tied to the start only, as a row's name goes on after the group's.
  const row = frontScreen(ada, "messages").getByRole("button", { name: new RegExp(`^${GROUP}`) });
  await row.getByText("Message erased").waitFor();
  await row.click({ button: "right" });
  await ada.page.getByRole("menuitem", { name: "More" }).click();
  await ada.tap("Leave group");
  // The only admin gets no way to leave in this dialog, but a button that leads to the group's
  // page.
  await ada.page.getByRole("alertdialog").getByRole("button", { name: "Choose an admin" }).click();
  // A locator looks anew each time it is used, so this one serves for Ada's page through the rest
  // of the test, also after the page was left and opened again.
  const page = frontScreen(ada, "groupDetailModal");

  // A new picture goes to the members once it is saved, and isn't lost on the way to the chat.
  await pickPicture(ada);
  // Leaving with an unsaved picture brings up a question. Saving from there both sends the picture
  // and goes on to the chat, so the page has to be opened again afterwards.
  await page.getByRole("button", { name: "Chat", exact: true }).click();
  await ada.page.getByRole("alertdialog").getByRole("button", { name: "Save" }).click();
  await isDrawn(chatScreen(ben).getByTestId("groupHeader_View_1"));
  await openGroupDetails(ada);

  // Max comes by the link, asks, and is let in.
  await page.getByRole("button", { name: "Invite by link" }).click();
  const link = frontScreen(ada, "groupLink").getByTestId("groupLink");
  // The link isn't there at once, so it is polled until it has its path.
  await expect.poll(() => link.textContent()).toContain("/group/");
  // The shown link has no scheme, and a URL can't be parsed without one. Only the path is kept, as
  // Max opens it on the test's own site.
  const path = new URL(`http://${await link.textContent()}`).pathname;
  await back(ada);
  await max.open(path);
  await unlock(max);
  await enterChat(max);
  await answerGroup(max, "Ask to join");
  await page.getByRole("button", { name: "Requests to join" }).click();
  const requests = frontScreen(ada, "groupPendingRequests");
  await requests.getByTestId(`joinRequest_${d}`).getByRole("button", { name: "Accept" }).click();
  // Max gets a field to write in only after his request was accepted, so its coming is the sign
  // that he is in.
  await messageField(max).waitFor();
  await write(max, "Hello from Max");
  await messageRow(ben, "Hello from Max").waitFor();
  await back(ada);

  // Only admins write, until the group is open again. What somebody was changing comes back with that.
  await chooseAction(max, "Hello from Max", "Edit");
  // The edit is begun but not sent. It has to survive the time in which the field is taken away.
  await messageField(max).fill("Hello from Max, who");
  await page.getByRole("switch", { name: "Only admins can write" }).click();
  await groupFooter(ben).getByText("Only admins can send messages").waitFor();
  // Being named isn't enough: Ben first has to accept the offer in his chat, and only then may he
  // write while the others can't.
  await aboutMember(ada, b, "Make admin");
  await dismiss(ada, "Make Ben an admin?", "Make admin");
  const offer = ben.page.getByTestId("groupFooter_adminInvitation");
  await offer.getByRole("button", { name: "Accept" }).click();
  await write(ben, "An admin may");
  await messageRow(eva, "An admin may").waitFor();
  await groupFooter(max).getByText("Only admins can send messages").waitFor();
  await page.getByRole("switch", { name: "Only admins can write" }).click();
  // The old edit is back with its new words, not the message as it was sent.
  await expect.poll(() => messageField(max).inputValue()).toBe("Hello from Max, who");
  await max.tap("Cancel edit");
  // Cancelling empties the field, or the words of the edit could go out as a new message.
  await expect.poll(() => messageField(max).inputValue()).toBe("");

  // Whoever is removed hears nothing more.
  await aboutMember(ada, d, "Remove from group");
  await dismiss(ada, "Remove Max from this group?", "Remove");
  await groupFooter(max).getByText("You’re not in this group").waitFor();
  await write(eva, "Without Max");
  // Ben has to have the message before Max's chat is looked at. The check on Max runs once, and
  // too early it would prove nothing.
  await messageRow(ben, "Without Max").waitFor();
  expect(await shownTexts(max, ["Without Max"])).toEqual([]);
  // The link still opens the group for someone who was removed, but he has to ask again.
  await max.open(path);
  await unlock(max);
  await enterChat(max);
  await groupFooter(max).getByRole("button", { name: "Ask to join" }).waitFor();

  // After erasing on the group's page, a member is back in the chat.
  await openGroupDetails(eva);
  await eva.tap("Erase messages");
  await eva.tap("Erase my messages from my devices");
  await dismiss(eva, /can’t be brought back/, "Erase");
  await messageRow(eva, "Without Max").waitFor({ state: "detached" });

  // A member who left by herself is told who wants her back.
  await openGroupDetails(eva);
  await eva.tap("Leave group");
  await eva.page.getByRole("alertdialog").getByRole("button", { name: "Leave group" }).click();
  // The chat is still in Eva's list after she left, and it is where the new invitation shows.
  await openChat(eva, GROUP);
  await page.getByRole("button", { name: "Add members" }).click();
  await ada.page.getByTestId(`createGroup_${c}`).first().click();
  await ada.page.getByRole("button", { name: "Add", exact: true }).last().click();
  await groupFooter(eva).getByText("Ada invited you").waitFor();
  await answerGroup(eva, "Accept");
  await messageField(eva).waitFor();

  // The group ends for all, whatever they have open. A report about it can still be sent.
  await (await openGroupDetails(eva)).getByRole("button", { name: "Report" }).click();
  // The reason is chosen now but the report is sent only after the group is gone, to show that the
  // form outlives it.
  await eva.tap("Spam or fraud in this group");
  const bensView = await openGroupDetails(ben);
  // Eva hasn't added him, and he knows her by the name that he has given her.
  await bensView.getByTestId(`groupUser_${c}`).getByText("Evita").waitFor();
  await bensView.getByTestId(`groupUser_${b}`).getByText("B", { exact: true }).waitFor();
  await bensView.getByTestId(`groupUser_${a}`).getByText("Online").waitFor();
  // The sheet about Ada is left open on purpose, since the group's end has to close it as well.
  await bensView.getByTestId(`groupUser_${a}`).click();
  const sheet = ben.page.getByTestId("modal_GroupMemberInfoModal");
  await sheet.waitFor();
  await page.getByRole("button", { name: "Delete group" }).click();
  await ada.page.getByRole("alertdialog").getByRole("button", { name: "Delete group" }).click();
  await frontScreen(ada, "messages").waitFor();
  // On Eva's phone the list only has to be in the page, not visible, because the report still lies
  // over it.
  await frontScreen(eva, "messages").waitFor({ state: "attached" });
  await eva.tap("Send report");
  const thanks = eva.page.getByRole("alertdialog").filter({ hasText: "We have your report" });
  await thanks.getByRole("button", { name: "OK" }).click();
  // By now Eva has closed her report, so the list is in front on all three phones, and the group's
  // row has to be gone from each.
  for (const phone of [ada, ben, eva]) {
    const list = frontScreen(phone, "messages");
    await list.waitFor();
    await list
      .getByRole("button", { name: new RegExp(`^${GROUP}`) })
      .waitFor({ state: "detached" });
  }
  await ben.sees(`Ada ended the group ${GROUP}`);
  await sheet.waitFor({ state: "detached" });
  await leaveChat(max);
});

// The reverse PIN is the usual one typed backwards. Two chats are prepared: one with Ben alone and
// one group, with messages of both people in it, so that what is erased can be told from what is
// kept.
test("the reverse PIN erases its owner's chats, takes him out of his groups, and the next admin hears of it", async () => {
  const { ada, ben, bens } = await openFriends();
  await openChat(ada, "Ben");
  await write(ada, "Burn the letters");
  await leaveChat(ada);
  // The back key leads from the members to the name, which is still there.
  await ada.page.getByRole("button", { name: "New group" }).first().click();
  const name = ada.page.getByRole("textbox", { name: "Group name" });
  await name.fill("Rope");
  await ada.tap("Next");
  await ada.sees("Add members");
  // Escape goes back by one step and doesn't close the whole form, so the name typed before is
  // still in its field.
  await ada.page.keyboard.press("Escape");
  expect(await name.inputValue()).toBe("Rope");
  await ada.tap("Cancel");
  await createGroup(ada, GROUP, [bens]);
  await ben.page.getByTestId("tab_messages").click();
  await ben.sees("Burn the letters");
  await openChat(ben, GROUP);
  await answerGroup(ben, "Accept");
  await messageField(ada).fill("Burn this ");
  await mention(ada, "Ben");
  // The mention is already in the field, so its present value is what gets written.
  await write(ada, await messageField(ada).inputValue());
  await write(ben, "Keep this");
  await messageRow(ben, "Burn this").waitFor();
  await messageRow(ada, "Keep this").getByText("Ben", { exact: true }).waitFor();

  // The open chat below, and the group's row, follow a name that is changed elsewhere.
  await bubble(ada, "Burn this").getByRole("button", { name: /^@/ }).click();
  await ada.tap("Edit");
  await ada.page.getByRole("textbox", { name: "Contact name" }).fill("Benny");
  await ada.tap("Save");
  await frontScreen(ada, "chatViewDetails").getByRole("heading", { name: "Benny" }).waitFor();
  await leaveProfile(ada);
  // The sender's name above an old message changes too, and so does the preview in the list,
  // "Benny: Keep this".
  await messageRow(ada, "Keep this").getByText("Benny", { exact: true }).waitFor();
  await leaveChat(ada);
  await ada.sees("Benny: Keep this");

  // Switched on without a connection, it holds here at once and reaches the server later.
  await openSetting(ada, "Reverse PIN");
  const reversePin = ada.page.getByRole("switch", { name: "Reverse PIN" });
  await reversePin.waitFor();
  // The connection goes before the switch is touched, so that the switch can't be waiting for the
  // server when it turns on.
  await ada.cutNetwork();
  await reversePin.click();
  await ada.tap("Confirm");
  await ada.sees("Before you turn it on");
  await ada.tap("Confirm");
  await enterPin(ada);
  await expect.poll(() => reversePin.isChecked()).toBe(true);
  // The server has to learn of it before the PIN is used below, so the connection returns here.
  await ada.restoreNetwork();
  await back(ada);
  await ada.restart();
  await unlock(ada);
  const list = frontScreen(ada, "messages");
  await list.waitFor();
  // The digits are turned round: a PIN of 1234 would be entered as 4321.
  await returnWith(ada, [...PIN].reverse().join(""));

  await messageRow(ben, "Burn this").waitFor({ state: "detached" });
  await messageRow(ben, "Ada left the group").waitFor();
  // On Ben's phone Ada's message is gone and his own stays. The waiting above makes this single
  // look safe to take.
  expect(await shownTexts(ben, ["Burn this", "Keep this"])).toEqual(["Keep this"]);
  await leaveChat(ben);
  // Ada was the only admin, so the group passes to Ben when she is taken out.
  await ben.sees(`You’re now an admin of ${GROUP}`);
  await ben.noLongerSees("Burn the letters");
  await list.waitFor();
  // Coming back with the usual PIN shows neither chat as well. They were erased, then, and not
  // merely hidden behind the other PIN.
  await returnWith(ada, PIN);
  await list.waitFor();
  for (const name of [GROUP, "Ben"]) {
    const row = list.getByRole("button", { name: new RegExp(`^${name}`) });
    await row.waitFor({ state: "detached" });
  }
});

test("a refusal leaves a description in its field, and a sheet about a group goes with the group", async () => {
  const { ada, ben, bens } = await openFriends();
  await createGroup(ada, GROUP, [bens]);
  await openChat(ben, GROUP);
  await answerGroup(ben, "Accept");
  await messageRow(ada, "Ben joined the group").waitFor();
  const page = await openGroupDetails(ada);
  // No group may have a name like that of the service, even if it is renamed later.
  await page.getByRole("button", { name: "Edit" }).click();
  await ada.page.getByRole("textbox", { name: "Group name" }).fill("Yarvo Support");
  await ada.tap("Save");
  await ada.sees("“Yarvo Support” can’t be a group’s name");
  await ada.page.getByRole("alertdialog").getByRole("button", { name: "OK" }).click();
  // After the refusal the form is still open with the refused name, so it is left before the next
  // step.
  await ada.tap("Cancel");
  await aboutMember(ada, bens, "Make admin");
  await dismiss(ada, "Make Ben an admin?", "Make admin");
  await ben.page.getByTestId("groupFooter_adminInvitation").getByText("Accept").click();

  const bensView = await openGroupDetails(ben);
  // Ben starts on the description while he is still an admin, and loses the right while the text
  // is unsaved.
  await ben.tap("Add a description");
  const description = ben.page.getByRole("textbox", { name: "Description" });
  await description.fill("Ropes and cake");
  await aboutMember(ada, bens, "Remove as admin");
  // Once Edit has left his page, his phone knows that he is no admin any more. Only then is saving
  // sure to meet the refusal.
  await bensView.getByRole("button", { name: "Edit" }).waitFor({ state: "detached" });
  await ben.tap("Save");
  await ben.page.getByRole("alertdialog").getByRole("button", { name: "OK" }).click();
  expect(await description.inputValue()).toBe("Ropes and cake");
  await back(ben);
  // Going back with unsaved words asks first, so they are lost only by this answer.
  await ben.tap("Discard");
  await description.waitFor({ state: "detached" });
  await back(ben);
  await leaveChat(ben);

  const row = frontScreen(ben, "messages").getByRole("button", { name: new RegExp(`^${GROUP}`) });
  await row.click({ button: "right" });
  await ben.page.getByRole("menuitem", { name: "More" }).click();
  // Ben opens the sheet over his list and leaves it there. Ada's deletion, and nothing on his own
  // phone, has to close it.
  const sheet = ben.page.getByTestId("modal_groupOptionsModal");
  await sheet.getByRole("button", { name: "Leave group" }).waitFor();
  await page.getByRole("button", { name: "Delete group" }).click();
  await ada.page.getByRole("alertdialog").getByRole("button", { name: "Delete group" }).click();
  await sheet.waitFor({ state: "detached" });
});

test("a group's new picture outlasts a message that is tapped meanwhile, and the way on follows its answer", async () => {
  const { ada, ben, bens } = await openFriends();
  await createGroup(ada, GROUP, [bens]);
  await openChat(ben, "Ada");
  const page = await openGroupDetails(ada);
  await pickPicture(ada);
  // The theme is opened from the group's page while the picked picture is unsaved, so the page
  // lies below when the message comes.
  await page.getByRole("button", { name: "Chat theme" }).click();
  await frontScreen(ada, "SelectWallpaper").waitFor();
  // The banner is waited for while the message is being written, as it may not stay long enough to
  // be tapped afterwards.
  await Promise.all([tapBanner(ada), write(ben, "Any news?")]);
  await enterChat(ada);
  // One step back from Ben's chat leads to the group's page, with the unsaved picture still on it.
  await back(ada);
  await page.getByAltText("The picture you chose").waitFor();
  await page.getByRole("button", { name: "Search" }).click();
  // Search would leave the page, so it asks about the picture first. After Discard it goes where
  // it was heading: to the chat with its search field open.
  await ada.page.getByRole("alertdialog").getByRole("button", { name: "Discard" }).click();
  await chatScreen(ada).getByRole("searchbox").waitFor();
});

// Ada has no contacts at all, so the step for adding members has nobody to offer but a button for
// a first contact.
test("whoever makes a group before having a contact is led to a first one", async () => {
  const world = await openWorld();
  const ada = await world.phone("phone-a");
  await register(ada, "Ada");
  await ada.page.getByTestId("tab_messages").click();
  await ada.page.getByRole("button", { name: "New group" }).first().click();
  await ada.page.getByRole("textbox", { name: "Group name" }).fill(GROUP);
  const modal = ada.page.getByTestId("modal_CreateGroupModal");
  await modal.getByRole("button", { name: "Next" }).click();
  await modal.getByRole("button", { name: "Add contact" }).click();
  await ada.sees("An invite link works for one person");
  // The form for the group closes on the way, and doesn't stay over the screen that it led to.
  await modal.waitFor({ state: "detached" });
});
