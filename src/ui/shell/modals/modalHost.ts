import { createStore } from "@/core/createStore";
import { logFailure } from "@/core/debugLog";
import { hasSlot, type ModalUpdateEvent, type SlotName } from "@/core/modals";
import { dismissKeyboard } from "../keyboard";
import { tables } from "../tables";
import { actionFor, forget, hide, propsOf, type Slot, type Slots, show } from "./modalState";

export const modalSlots = createStore<Slots>([]);

function update(change: (slots: Slots) => Slots): void {
  const before = modalSlots.get();
  const after = change(before);
  modalSlots.set(after);
  for (const slot of before) {
    // Not at once: the callback of a dismissal has its say first.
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

export function closeAllModals(): void {
  const open = modalSlots.get().filter((slot) => slot.isOpen);
  update(hide);
  for (const slot of open) tellOwner(slot, tables.modals[slot.name].cleanUp);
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

export function handleModalEvent(event: ModalUpdateEvent): void {
  const { modalName: name, props = {}, onGone } = event;
  const action = actionFor(modalSlots.get(), event);
  if (action === "closeAll") closeAllModals();
  if (action === "hide") update((slots) => hide(slots, name));
  if (action === "show" || action === "dismissKeyboard") dismissKeyboard();
  if (action === "show" && hasSlot(name)) update((slots) => show(slots, { name, props, onGone }));
  else onGone?.();
}
