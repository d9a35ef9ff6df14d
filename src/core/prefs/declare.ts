import { device } from "@/device";
import { createListeners } from "@/device/shared/listeners";
import { closedAccounts } from "../erasure";
import { assure, removeAssured } from "./assured";
import type { Shape } from "./shapes";

/** One stored value. A write is readable at once. */
export interface Pref<Value, Written = Value> {
  get(): Value;
  isStored(): boolean;
  set(value: Written): void;
  /** Resolves once the value would survive a kill, and rejects when it could not be stored. */
  save(value: Written): Promise<void>;
  /** Also for what has moved elsewhere: a full disk then keeps it here. */
  remove(): void;
  /** Removes for good, on a full disk too. */
  erase(): void;
}

/** One value of the credential store. Its promises say when a change is safe on disk. */
export interface Secret<Value, Written = Value> {
  get(): Value;
  isStored(): boolean;
  save(value: Written): Promise<void>;
  /** Also for what has moved elsewhere: a full disk then keeps it here. */
  remove(): Promise<void>;
  /** Removes for good, on a full disk too. */
  erase(): Promise<void>;
}

/**
 * With whom a value is erased. `people` are those that an account knows. `history` is all of its chats, which a lost
 * database takes too. `signedIn` is whoever is signed in, whose number isn't in the key.
 */
export type Owner = "device" | "signedIn" | "account" | "people" | "history" | "friend" | "chat";

export interface Declaration {
  owner: Owner;
  /** With `{account}`, `{friend}`, `{chat}` or `{name}` where the stored keys differ. */
  key: string;
}

export interface PerAccount<Entry> extends Declaration {
  of(account: string): Entry;
}

/** In which store a value lies, and in what shape. */
type Open<Entry> = (key: string) => Entry;

export const PLACEHOLDER = /\{(account|friend|chat|name)\}/g;

const ANY_TEXT = ".+";
const PATTERNS: Record<string, string> = {
  // A key that was written while nobody was signed in holds one of the two words in place of a number.
  account: "\\d+|null|undefined",
  friend: "\\d+",
};

/** Of a declaration's stored keys, with a named group for each placeholder. */
export function patternOf({ key }: Declaration): RegExp {
  const source = key.replace(PLACEHOLDER, (_, part) => `(?<${part}>${PATTERNS[part] ?? ANY_TEXT})`);
  return new RegExp(`^${source}$`);
}

function fill(key: string, parts: Record<string, string>): string {
  return key.replace(PLACEHOLDER, (_, part: string) => parts[part] ?? "");
}

export function plain<Value, Written>(shape: Shape<Value, Written>): Open<Pref<Value, Written>> {
  return (key) => ({
    get: () => shape.read(device.settings.getSetting(key)),
    isStored: () => device.settings.getSetting(key) !== "",
    set: (value) => device.settings.setSetting(key, shape.write(value)),
    save: (value) => device.settings.setSettingAsync(key, shape.write(value)),
    remove: () => device.settings.removeSetting(key),
    erase: () => device.settings.removeSettings([key]),
  });
}

/**
 * For what protects an owner or erases by itself, and for what an erasure has to note and to forget again. A full disk stores
 * it too. If that fails all the same, a `set` or `remove` does so in silence.
 */
export function assured<Value, Written>(shape: Shape<Value, Written>): Open<Pref<Value, Written>> {
  return (key) => {
    const save = (value: Written) => assure(key, shape.write(value));
    const set = (value: Written) => void save(value).catch(() => {});
    const remove = () => void removeAssured(key).catch(() => {});
    return { ...plain(shape)(key), save, set, remove, erase: remove };
  };
}

const choiceFailures = createListeners<unknown>();
/** Somebody's words or choice couldn't be stored, and would be gone with the page. */
export const onChoiceLost = choiceFailures.add;

/** For what a person writes or chooses, who has to hear if it can't be stored. Whatever is `plain` fails in silence. */
export function chosen<Value, Written>(
  shape: Shape<Value, Written>,
  declare: typeof plain | typeof assured = plain,
): Open<Pref<Value, Written>> {
  return (key) => {
    const pref = declare(shape)(key);
    return { ...pref, set: (value) => void pref.save(value).catch(choiceFailures.tell) };
  };
}

export function sealed<Value, Written>(shape: Shape<Value, Written>): Open<Secret<Value, Written>> {
  return (key) => ({
    get: () => shape.read(device.credentials.getEncryptedTokenSync(key) ?? ""),
    isStored: () => Boolean(device.credentials.getEncryptedTokenSync(key)),
    save: (value) => device.credentials.setInternetCredentialsForServer(key, shape.write(value)),
    remove: () => device.credentials.deleteInternetCredentialsForServer(key),
    erase: () => device.credentials.eraseInternetCredentials([key]),
  });
}

type With<Part extends string> = `${string}{${Part}}${string}`;

/** What an account's value tells of. A number or a switch names nobody. */
type About = "itself" | "people" | "history";
type Wordless = Pick<Pref<boolean | number>, "get">;

/** Gives the same value, but one that stores nothing new while the account is closed. */
function unlessClosed<Entry extends object>(entry: Entry, account: string): Entry {
  return closedAccounts.has(account) ? { ...entry, set() {}, save: async () => {} } : entry;
}

export function ofDevice<Entry>(key: string, open: Open<Entry>): Declaration & Entry {
  return { owner: "device", key, ...open(key) };
}

/** Several values of one kind that the device keeps under different names. */
export function ofDeviceByName<Entry>(key: With<"name">, open: Open<Entry>) {
  return { owner: "device", key, of: (name: string) => open(fill(key, { name })) } as const;
}

/** A value that has come for whoever is signed in, and may name people. It is erased with that account's chats. */
export function ofSignedIn<Entry>(key: string, open: Open<Entry>): Declaration & Entry {
  return { owner: "signedIn", key, ...open(key) };
}

export function ofAccount<Entry extends Wordless>(
  key: With<"account">,
  open: Open<Entry>,
): PerAccount<Entry>;
export function ofAccount<Entry extends object>(
  key: With<"account">,
  open: Open<Entry>,
  about: About,
): PerAccount<Entry>;
export function ofAccount<Entry extends object>(
  key: With<"account">,
  open: Open<Entry>,
  about: About = "itself",
): PerAccount<Entry> {
  const entryOf = (account: string) => open(fill(key, { account }));
  if (about !== "people")
    return { owner: about === "itself" ? "account" : about, key, of: entryOf };
  return { owner: "people", key, of: (account) => unlessClosed(entryOf(account), account) };
}

/** A value for each friend. A start doesn't wait for these, nor for those of chats: see `shelves.ts`. */
export function ofFriend<Entry extends object>(
  key: With<"friend"> & With<"account">,
  open: Open<Entry>,
) {
  const of = (friend: string, account: string) =>
    unlessClosed(open(fill(key, { friend, account })), account);
  return { owner: "friend", key, of } as const;
}

/** A key without `{account}` is shared by the accounts on the device that have the chat. */
export function ofChat<Entry extends object>(key: With<"chat">, open: Open<Entry>) {
  const of = (chat: string, account: string) =>
    unlessClosed(open(fill(key, { chat, account })), account);
  return { owner: "chat", key, of } as const;
}
