/*
 * Checks which targets the pickers offer, when they switch from sections to tabs, and what a
 * search finds. The helpers build targets through the same converters as the app, and `namesIn`
 * reduces an offer to names by heading or tab. No database is involved, since the directories are
 * put together by hand.
 */
import { beforeEach, expect, test } from "vitest";
import { globalState } from "@/core/globalState";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { toChatDetails } from "@/wire/records/conversation";
import { friendProfileFrom } from "@/wire/records/friend";
import { EMPTY_DIRECTORY } from "./directory";
import { type Offer, offerForCard, offerForForwarding, searchOffer } from "./offers";
import { groupTarget, nameOfTarget, personTarget } from "./target";

const ME = "500000000";
// Membership of a group and the note to self both depend on the signed-in user, so he is set
// before each test.
beforeEach(() => {
  globalState.currentUser = ME;
});

const person = (userName: string, userNumber: string, more = {}) =>
  personTarget(friendProfileFrom({ userName, userNumber, isInMyContacts: true, ...more }));
/**
 * Gives P0 the number 700000000, P1 the next one, and so on. Tests rely on P0's number when they
 * name a card's subject.
 */
const people = (count: number) =>
  Array.from({ length: count }, (_, place) => person(`P${place}`, String(700_000_000 + place)));
const group = (groupName: string, chatContainIDs = [ME]) =>
  groupTarget(toChatDetails({ chatId: groupName, groupName, chatContainIDs, isGroup: true }));

function namesIn(offer: Offer) {
  const lists = "tabs" in offer ? Object.entries(offer.tabs) : offer.sections;
  return Object.fromEntries(lists.map(([name, targets]) => [name, targets.map(nameOfTarget)]));
}

// Of the eight chats, the official one and the group drop out. Five recents remain with the note
// to self in front, and cutting that off leaves P0 to P3.
test("forwarding offers the latest four people, and nothing that can't be written to", () => {
  const official = person("News", OFFICIAL_NUMBERS.marketing);
  const left = group("Old flat", ["700000000"]);
  const chats = [official, group("Choir"), ...people(6)];
  const groups = [group("Choir"), left];
  const directory = { chats, contacts: people(1), groups, favorites: [official, left] };
  const offer = offerForForwarding(directory);
  expect(namesIn(offer)).toEqual({
    RECENT_CHATS: ["P0", "P1", "P2", "P3"],
    FAVORITE: [],
    OTHER_CONTACTS: ["Note to self", "P0"],
    GROUPS: ["Choir"],
  });
  // What the lists leave out mustn't come back through the search either.
  for (const name of ["news", "old"]) expect(searchOffer(offer, name)).toEqual([]);
});

test("tabs come with the tenth entry, and open on the contacts while there is no chat", () => {
  // Contacts only, so the count alone decides about tabs, and the lack of chats and groups decides
  // which tab opens.
  const forwarding = (count: number) =>
    offerForForwarding({ ...EMPTY_DIRECTORY, contacts: people(count) });
  expect(forwarding(9)).toHaveProperty("sections");
  expect(forwarding(10)).toMatchObject({ firstTab: "AllContacts" });

  // Nine contacts and one group make ten, hence tabs. When the card is that group's own, it isn't
  // counted, and nine stay in sections.
  const directory = { ...EMPTY_DIRECTORY, contacts: people(9), groups: [group("Choir")] };
  expect(offerForCard(directory, { userNumber: ME })).toHaveProperty("tabs");
  expect(offerForCard(directory, { chatId: "Choir" })).toHaveProperty("sections");
});

test("a card isn't offered to its own person, to who blocked me, or to a group I have left", () => {
  const contacts = [...people(2), person("Eve", "800000000", { isBlockedByFriend: true })];
  const groups = [group("Choir"), group("Old flat", ["700000000"])];
  // P0 is the card's subject and stands in chats, favorites and contacts, so each list has to drop
  // him by itself.
  const known = [...people(1), ...groups];
  const directory = { contacts, groups, chats: known, favorites: known };
  expect(namesIn(offerForCard(directory, { userNumber: "700000000" }))).toEqual({
    RECENT_CHATS: ["Choir"],
    ALL_CONTACTS: ["P1"],
    GROUPS: ["Choir"],
    FAVORITE: ["Choir"],
  });
});

test.each([
  ["SAM L", ["Sam Lee", "Sam Lee"]],
  ["812 345", ["Sam Lee"]],
  ["to self", ["Note to self"]],
  ["cho", ["Choir"]],
])("a search for %j lists each chat once", (text, names) => {
  // Two people share a name and stand in both chats and contacts, giving four entries. The search
  // must return two: repeats go, but namesakes stay.
  const contacts = [person("Sam Lee", "812345678"), person("Sam Lee", "899999999")];
  const directory = { contacts, chats: contacts, groups: [group("Choir")], favorites: [] };
  expect(searchOffer(offerForForwarding(directory), text).map(nameOfTarget)).toEqual(names);
});
