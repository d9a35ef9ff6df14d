import { useLayoutEffect } from "react";
import { EListners } from "@/core/channels";
import { useStore } from "@/core/createStore";
import { subscribeTo } from "@/core/events";
import { ModalWrapperComponent } from "./ModalWrapperComponent";
import { closeAllModals, handleModalEvent, modalSlots } from "./modalHost";

/** The one place where modals are drawn. */
export function ModalComponents() {
  const slots = useStore(modalSlots);
  useLayoutEffect(() => subscribeTo(EListners.modalUpdates, handleModalEvent), []);
  useLayoutEffect(() => subscribeTo(EListners.closeAllModals, closeAllModals), []);
  return slots.map((slot) => <ModalWrapperComponent key={slot.name} slot={slot} />);
}
