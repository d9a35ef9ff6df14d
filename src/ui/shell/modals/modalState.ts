import { isConcealing, isStoppedAtPage } from "@/core/appLock";
import {
  hasSlot,
  type ModalUpdateEvent,
  type PropsOfModal,
  type SlotName,
  WITHOUT_SLOT,
} from "@/core/modals";
import { isClosedNow } from "@/services/chat/closedChat";
import { textFrom } from "@/wire/fields";
import { isRecord, recordFrom } from "@/wire/json";
import { tables } from "../tables";
import { type Container, type ModalRow, RANKS } from "./modalRow";

export interface Slot<Name extends SlotName = SlotName> {
  name: Name;
  /** A closed slot keeps its properties, and its look, until it has left the screen. */
  isOpen: boolean;
  /** Grows when a modal begins afresh though the last showing is still on screen. */
  turn: number;
  props: PropsOfModal<Name>;
  onGone?(): void;
}

/** Only the modals that are drawn. */
export type Slots = readonly Slot[];

export type ModalAction = "show" | "hide" | "closeAll" | "dismissKeyboard" | "ignore";

/** The chat of which the modal shows or holds words or files, if any, and the message that it was handed. */
function contentOf({ props }: { props?: unknown }) {
  const { fromChat, ...rest } = propsOf({ props });
  const records = Object.values(rest).flat().filter(isRecord);
  const message = records.find(({ conversationId }) => conversationId);
  return { message, chatId: textFrom(message?.conversationId ?? fromChat) };
}

/**
 * Whether the modal shows or holds words or files of a chat that nobody may read now. A view-once file stays open to its
 * reader without a line, since it would be lost.
 */
export function isOfClosedChat(modal: { props?: unknown }): boolean {
  const { message, chatId } = contentOf(modal);
  if (!message?.isMine && recordFrom(message?.metaData).viewOnce) return false;
  return isClosedNow(chatId);
}

/**
 * What tells of the account opens neither for a decoy nor where a page stands in the lock's place. A decoy may have opened
 * while the owner's tap was still being followed: of his chats it shows nothing, though it has the same modal for its own use.
 */
function isRefused(name: SlotName, event: ModalUpdateEvent): boolean {
  const { concealing } = tables.modals[name];
  if (concealing === "shown") return false;
  const isOfChat = () => contentOf(event).chatId !== "";
  return isStoppedAtPage() || (isConcealing() && (concealing === "refused" || isOfChat()));
}

export function actionFor(slots: Slots, event: ModalUpdateEvent): ModalAction {
  const { modalName, showHide } = event;
  if (!hasSlot(modalName)) return showHide ? "dismissKeyboard" : WITHOUT_SLOT[modalName];
  if (!showHide) return "hide";
  if (isRefused(modalName, event) || isOfClosedChat(event)) return "ignore";
  const isOpen = slots.some((slot) => slot.name === modalName && slot.isOpen);
  return isOpen && tables.modals[modalName].insistent ? "ignore" : "show";
}

/** Replaces the properties whole. Opening a modal never closes another. */
export function show(slots: Slots, showing: Omit<Slot, "isOpen" | "turn">): Slots {
  const index = slots.findIndex((other) => other.name === showing.name);
  const before = slots[index];
  // An opener that waits for the modal's end asks something new, and what was chosen for the last
  // question isn't its answer.
  const isNew = !before?.isOpen || showing.onGone !== undefined;
  const turn = before ? before.turn + Number(isNew) : 0;
  const slot = { ...showing, isOpen: true, turn };
  return before ? slots.with(index, slot) : [...slots, slot];
}

export function hide(slots: Slots, name: string): Slots {
  return slots.map((slot) => (slot.name === name ? { ...slot, isOpen: false } : slot));
}

export function forget(slots: Slots, name: SlotName): Slots {
  return slots.filter((slot) => slot.name !== name || slot.isOpen);
}

export function propsOf({ props }: { props: unknown }): Record<string, unknown> {
  return isRecord(props) ? props : {};
}

export function containerOf<Name extends SlotName>(slot: Slot<Name>): Container {
  const row: ModalRow<Name> = tables.modals[slot.name];
  return { ...row, ...row.adapt?.(slot.props) };
}

export function priorityOf(slot: Slot): number {
  const { modalPriority } = propsOf(slot);
  return typeof modalPriority === "number"
    ? modalPriority
    : RANKS[containerOf(slot).rank ?? "page"];
}
