/** A message's file stays until each device that the message went to has it, or has no more use for it. */
import { EMsgTypes } from "@/wire/enums";
import { listFrom } from "@/wire/json";
import { hasTrait } from "@/wire/messageTypes";
import type { NamedMessage } from "@/wire/socket/shapes";
import type { Context } from "../../context";
import { inStretches, type Steps } from "../../steps";
import type { DeviceRef } from "../../store/devices";
import type { PostedFile } from "../../store/fileClaims";
import type { Group } from "../../store/groups";
import { showsDelivery } from "../../views/referral";
import type { Turns } from "../turns/turns";
import type { Audience } from "./gate";

interface Passing {
  type: string;
  created: string;
  conversationId: string;
  sender: string;
  content?: unknown;
  fileUrl?: unknown;
}

export function createKeptFiles({ store, settings, underWay }: Context, turns: Turns) {
  const { files, fileClaims } = store;
  let removal = Promise.resolve();

  async function remove(ids: readonly string[]): Promise<void> {
    // The sweeper finds what is left.
    if (underWay.stopping.aborted) return;
    try {
      await files.removeUnclaimed(ids);
    } catch (error) {
      if (!underWay.stopping.aborted) settings.reportFault("Removing a file", error);
    }
  }

  /** One after the other: of a chat that is erased, thousands may go. */
  function removeIfUnclaimed(ids: readonly string[]): void {
    if (ids.length === 0) return;
    turns.afterCommit(() => {
      removal = removal.then(() => remove(ids));
    });
  }

  /** The device has the file, or needs it no more. */
  function release(device: DeviceRef, message: Parameters<typeof fileClaims.releaseMessage>[2]) {
    const hidesFrom = (author: string) => !showsDelivery(store, device.account, author);
    removeIfUnclaimed(fileClaims.releaseMessage(device, hidesFrom, message));
  }

  /** What an account has opened once is for none of its devices, however long one of them is away. */
  function releaseOpened(account: string, conversationId: string, created: unknown): void {
    if (typeof created !== "string") return;
    for (const { udid } of store.devices.holding(account)) {
      release({ account, udid }, { created, conversationId });
    }
  }

  return {
    release,
    releaseOpened,

    /** To be called with each message on its way to `devices`, which are those of `audience`. */
    follow(
      { account, closeness }: Audience,
      devices: readonly DeviceRef[],
      message: Passing,
    ): void {
      const { type, conversationId, sender, content, fileUrl } = message;
      if (hasTrait(type, "uploaded") && typeof fileUrl === "string") {
        for (const device of devices) fileClaims.add(device, fileUrl, message);
      }
      const isOwnErasure = type === EMsgTypes.deleteMessageForMe && closeness === "self";
      if (type === EMsgTypes.deleteMessages || isOwnErasure) {
        const ids = listFrom(content).filter((id) => typeof id === "string");
        // For others, everybody takes back only what he has written himself.
        const erased = { conversationId, ...(!isOwnErasure && { sender }) };
        removeIfUnclaimed(fileClaims.releaseErased(account, erased, ids));
      }
      if (type === EMsgTypes.viewOnceOpened && closeness === "self") {
        releaseOpened(account, conversationId, content);
      }
    },

    /** Nobody in the group is to have this file any more. */
    releasePosted: (groupId: string, file: PostedFile) =>
      removeIfUnclaimed(fileClaims.releasePosted(groupId, file)),

    /** For accounts that have nothing more to do with the chat. */
    releaseChat: (chatId: string, accounts: readonly string[]): Steps =>
      inStretches(fileClaims.releaseChat(chatId, accounts), removeIfUnclaimed),

    releaseUpTo: (
      { account }: Audience,
      chatIds: readonly string[],
      upTo: number,
      had: readonly NamedMessage[],
    ): Steps => inStretches(fileClaims.releaseUpTo(account, chatIds, upTo, had), removeIfUnclaimed),

    /** For a group that shows another one from now on, or has ended. */
    removePicture: ({ details: { picture } }: Group) => removeIfUnclaimed(picture ? [picture] : []),
  };
}

export type KeptFiles = ReturnType<typeof createKeptFiles>;
