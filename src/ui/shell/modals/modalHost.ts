import { isConcealing, isStoppedAtPage, onEmptyAppBegun, subscribeToLock } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { onAnyChatChange } from "@/core/chats/chatChanges";
import { onAccountLeft } from "@/core/corvel";
import { createStore } from "@/core/createStore";
import { logFailure } from "@/core/debugLog";
import { allOf, subscribeTo } from "@/core/events";
import {
  hasSlot,
  type ModalUpdateEvent,
  modalUpdates,
  type SlotName,
  type Spared,
} from "@/core/modals";
import { onLongAbsence } from "@/core/state/away";
import { chatsHeard } from "@/core/state/socket";
import { cutBannerOff, shownBanner, tellsOfClosedChat } from "../banner/banners";
import { dismissKeyboard } from "../keyboard";
import { tables } from "../tables";
import { isSpared } from "./filled";
import {
  actionFor,
  forget,
  hide,
  isOfClosedChat,
  propsOf,
  type Slot,
  type Slots,
  show,
} from "./modalState";

export const modalSlots = createStore<Slots>([]);

function update(change: (slots: Slots) => Slots): void {
  const before = modalSlots.get();
  const after = change(before);
  modalSlots.set(after);
  for (const slot of before) {
    // Called a moment later: the callback of a dismissal has its say first.
    if (slot.isOpen && slot.onGone && !after.includes(slot)) queueMicrotask(slot.onGone);
  }
}

/** An owner that throws must not keep a modal open, least of all under a lock that is coming. */
function tellOwner(slot: Slot, property: string | undefined, ...values: unknown[]): void {
  const operation = property && propsOf(slot)[property];
  try {
    if (typeof operation === "function") operation(...values);
  } catch (error) {
    logFailure(`Closing ${slot.name}`, error);
  }
}

export function closeAllModals(spared?: Spared): void {
  const closing = modalSlots.get().filter(({ name, isOpen }) => isOpen && !isSpared(name, spared));
  update((slots) => closing.reduce((rest, { name }) => hide(rest, name), slots));
  for (const slot of closing) tellOwner(slot, tables.modals[slot.name].cleanUp);
}

/** The person sends a modal away. It is closed first, so that its owner can open the next. */
export function dismissModal(slot: Slot): void {
  const { close, closeWith, cleanUp } = tables.modals[slot.name];
  update((slots) => hide(slots, slot.name));
  tellOwner(slot, close ?? cleanUp, ...(closeWith === undefined ? [] : [closeWith]));
}

export function forgetModal(name: SlotName): void {
  update((slots) => forget(slots, name));
}

/** Takes modals away at once, without sliding out. */
function dropModals(isDropped: (slot: Slot) => boolean): void {
  const dropped = modalSlots.get().filter(isDropped);
  if (dropped.length === 0) return;
  update((slots) => slots.filter((slot) => !isDropped(slot)));
  for (const slot of dropped) if (slot.isOpen) tellOwner(slot, tables.modals[slot.name].cleanUp);
}

/** Closes the modals that tell of the account. */
const dropTellingModals = () =>
  dropModals(({ name }) => tables.modals[name].concealing !== "shown");

/**
 * Whoever opened them first could otherwise go offline and read on. What was opened over one of them may show the same,
 * as the cropper does.
 */
function dropClosedChats(): void {
  if (tellsOfClosedChat(shownBanner.get())) cutBannerOff();
  const slots = modalSlots.get();
  const first = slots.find(isOfClosedChat);
  if (first) dropModals((slot) => slots.indexOf(slot) >= slots.indexOf(first));
}

const endProofs = () => dropModals(({ name }) => Boolean(tables.modals[name].endsWhenLeft));

export function handleModalEvent(event: ModalUpdateEvent): void {
  const { modalName: name, props = {}, onGone } = event;
  const action = actionFor(modalSlots.get(), event);
  if (action === "closeAll") closeAllModals();
  if (action === "hide") update((slots) => hide(slots, name));
  if (action === "show" || action === "dismissKeyboard") dismissKeyboard();
  if (action === "show" && hasSlot(name)) update((slots) => show(slots, { name, props, onGone }));
  else onGone?.();
}

/** What was opened behind a decoy knows nobody, and isn't for the owner. */
function clearAfterDecoy(): () => void {
  let wasConcealing = isConcealing();
  return subscribeToLock(() => {
    const hasEnded = wasConcealing && !isConcealing();
    wasConcealing = isConcealing();
    if (hasEnded) dropTellingModals();
  });
}

/** No lock covers what lies over a page that stands in the lock's place. */
function clearPageOfStart(): void {
  if (isStoppedAtPage()) dropTellingModals();
}

/** Obeys requests, and whatever takes modals away, until the result is called. */
export function startModalHost(): () => void {
  return allOf(
    subscribeTo(modalUpdates, handleModalEvent),
    subscribeTo(EListners.closeAllModals, closeAllModals),
    onEmptyAppBegun(dropTellingModals),
    clearAfterDecoy(),
    onLongAbsence(endProofs),
    chatsHeard.subscribe(dropClosedChats),
    onAnyChatChange(dropClosedChats, { parts: ["details"] }),
    subscribeToLock(clearPageOfStart),
    // A lock that covered them may be taken away once nobody is signed in.
    onAccountLeft(dropTellingModals),
  );
}
