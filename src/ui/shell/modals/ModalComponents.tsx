/*
 * Draws one wrapper for each slot in the modal store, keyed by the slot's name, and starts the
 * modal host on mounting.
 */
import { useLayoutEffect } from "react";
import { useStore } from "@/core/createStore";
import { ModalWrapperComponent } from "./ModalWrapperComponent";
import { modalSlots, startModalHost } from "./modalHost";

/** The one place where modals are drawn. */
export function ModalComponents() {
  const slots = useStore(modalSlots);
  useLayoutEffect(startModalHost, []);
  return slots.map((slot) => <ModalWrapperComponent key={slot.name} slot={slot} />);
}
