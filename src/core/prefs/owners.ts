/** Whose a stored key is, by the declarations. For whatever removes or lists many at once. */
import { device } from "@/device";
import { type Reach, reachesUpTo } from "../erasure";
import { prefs, secrets } from ".";
import { eraseSettings } from "./assured";
import { backupPrefs, backupSecrets } from "./backupPrefs";
import { type Declaration, type Owner, patternOf } from "./declare";

const allPrefs = { ...prefs, ...backupPrefs };
const allSecrets = { ...secrets, ...backupSecrets };

export type PrefName = keyof typeof allPrefs;
export type SecretName = keyof typeof allSecrets;

export interface Claim<Name> {
  key: string;
  /** Of the declaration. */
  name: Name;
  owner: Owner;
  account?: string;
  friend?: string;
  chat?: string;
}

/** A chat's id may be any text, so of two declarations that fit, the one that spells more wins. */
const exactness = ({ key }: Declaration) => key.replace(/\{(chat|name)\}/, "").length;

function keysOf<Name extends string>(
  table: Record<Name, Declaration>,
  readAll: () => Record<string, string>,
  readKeys: () => string[],
) {
  function listDeclared() {
    const all: { name: Name; pattern: RegExp }[] = [];
    for (const name in table) all.push({ name, pattern: patternOf(table[name]) });
    return all.sort((one, other) => exactness(table[other.name]) - exactness(table[one.name]));
  }
  /** The chat list comes without it, and hundreds of patterns take their time. */
  let listed: ReturnType<typeof listDeclared> | undefined;
  function declared() {
    listed ??= listDeclared();
    return listed;
  }

  function claimOn(key: string): Claim<Name> | undefined {
    const found = declared().find(({ pattern }) => pattern.test(key));
    if (!found) return undefined;
    const { account, friend, chat } = found.pattern.exec(key)?.groups ?? {};
    return { key, name: found.name, owner: table[found.name].owner, account, friend, chat };
  }

  function claimsOf(name: Name): Claim<Name>[] {
    const pattern = patternOf(table[name]);
    const fitting = readKeys().filter((key) => pattern.test(key));
    return fitting.flatMap((key) => claimOn(key) ?? []).filter((claim) => claim.name === name);
  }

  return {
    /** By key, declared or not. */
    readAll,
    claimOn,
    /** The owners of all keys that are stored now. */
    claims: () => readKeys().flatMap((key) => claimOn(key) ?? []),

    /** The keys of one declaration, without trying the other patterns on thousands of keys. */
    claimsOf,

    /** Of what the accounts here have chosen for a chat together. */
    sharedClaims: () =>
      declared()
        .map(({ name }) => name)
        .filter((name) => table[name].owner === "chat" && !table[name].key.includes("{account}"))
        .flatMap(claimsOf),
  };
}

export const storedPrefs = {
  ...keysOf(
    allPrefs,
    () => device.settings.getMultipleSettings([]),
    () => device.settings.getSettingKeys(),
  ),
  remove: eraseSettings,
};

const readSecrets = () => device.credentials.getMultipleInternetCredentials();

export const storedSecrets = {
  ...keysOf(allSecrets, readSecrets, () => Object.keys(readSecrets())),
  remove: (keys: readonly string[]): Promise<void> =>
    device.credentials.eraseInternetCredentials(keys),
};

/** How far an erasure of the account has to go to take a value. */
const TAKEN_BY: Partial<Record<Owner, Reach>> = {
  chat: "chats",
  history: "chats",
  friend: "people",
  people: "people",
  account: "account",
};

async function removeOwn(
  { claims, remove }: typeof storedPrefs | typeof storedSecrets,
  account: string,
  reach: Reach,
): Promise<void> {
  const reaches: readonly (Reach | undefined)[] = reachesUpTo(reach);
  const own = claims().filter((claim) => claim.account === account);
  await remove(own.flatMap(({ key, owner }) => (reaches.includes(TAKEN_BY[owner]) ? key : [])));
}

/** Removes the account's PIN, password and keys. */
export const removeSecretsOfAccount = (account: string) =>
  removeOwn(storedSecrets, account, "account");

/** What an erasure of the account takes. */
export async function removePrefsAndSecrets(account: string, reach: Reach): Promise<void> {
  await removeOwn(storedPrefs, account, reach);
  await removeOwn(storedSecrets, account, reach);
}

/** Whoever is signed in is asked anew whether the server has what is gone, and the server for all chats. */
const ASKED_ANEW: readonly PrefName[] = ["isLoginSettled", "serverEntry"];

/** For a database that is lost: what takes its place holds an earlier history, or none. */
export async function removePrefsOfHistories(): Promise<void> {
  await device.settings.whenComplete();
  const keys = storedPrefs
    .claims()
    .flatMap(({ key, name, owner }) =>
      owner === "history" || ASKED_ANEW.includes(name) ? key : [],
    );
  if (keys.length === 0) return;
  storedPrefs.remove(keys);
  await device.settings.flush();
}

/** What has come for whoever was signed in. */
export function removePrefsOfSignedIn(): void {
  const notes = Object.values<Declaration>(prefs).filter(({ owner }) => owner === "signedIn");
  storedPrefs.remove(notes.map(({ key }) => key));
}

/** A group's keys stay: an emptied group is still read and written. */
export function removePrefsOfChat(
  chatId: string,
  account: string,
  spared: readonly string[] = [],
): void {
  for (const [name, declared] of Object.entries(prefs)) {
    if (isOfChat(declared) && !spared.includes(name)) declared.of(chatId, account).erase();
  }
}

function isOfChat<Declared extends Declaration>(
  declared: Declared,
): declared is Extract<Declared, { owner: "chat" }> {
  return declared.owner === "chat";
}
