import { device } from "@/device";
import type { Shape } from "./shapes";

/** One stored value. A write is readable at once. */
export interface Pref<Value, Written = Value> {
  get(): Value;
  isStored(): boolean;
  set(value: Written): void;
  /** Resolves once the value would survive a kill, and rejects when it could not be stored. */
  save(value: Written): Promise<void>;
  remove(): void;
}

/** One value of the credential store. Its promises say when a change is safe on disk. */
export interface Secret<Value, Written = Value> {
  get(): Value;
  isStored(): boolean;
  save(value: Written): Promise<void>;
  remove(): Promise<void>;
}

/** With whose going a value goes. */
export type Owner = "device" | "account" | "friend" | "chat";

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
  });
}

export function sealed<Value, Written>(shape: Shape<Value, Written>): Open<Secret<Value, Written>> {
  return (key) => ({
    get: () => shape.read(device.credentials.getEncryptedTokenSync(key) ?? ""),
    isStored: () => Boolean(device.credentials.getEncryptedTokenSync(key)),
    save: (value) => device.credentials.setInternetCredentialsForServer(key, shape.write(value)),
    remove: () => device.credentials.deleteInternetCredentialsForServer(key),
  });
}

type With<Part extends string> = `${string}{${Part}}${string}`;

export function ofDevice<Entry>(key: string, open: Open<Entry>): Declaration & Entry {
  return { owner: "device", key, ...open(key) };
}

/** Several values of one kind that the device keeps under different names. */
export function ofDeviceByName<Entry>(key: With<"name">, open: Open<Entry>) {
  return { owner: "device", key, of: (name: string) => open(fill(key, { name })) } as const;
}

export function ofAccount<Entry>(key: With<"account">, open: Open<Entry>): PerAccount<Entry> {
  return { owner: "account", key, of: (account) => open(fill(key, { account })) };
}

export function ofFriend<Entry>(key: With<"friend"> & With<"account">, open: Open<Entry>) {
  const of = (friend: string, account: string) => open(fill(key, { friend, account }));
  return { owner: "friend", key, of } as const;
}

/** A key without `{account}` is shared by the accounts on the device that have the chat. */
export function ofChat<Entry>(key: With<"chat">, open: Open<Entry>) {
  const of = (chat: string, account: string) => open(fill(key, { chat, account }));
  return { owner: "chat", key, of } as const;
}
