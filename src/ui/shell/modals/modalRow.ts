import type { PropsOfModal, SlotName } from "@/core/modals";
import type { TextKey } from "@/core/texts";
import type { LazyView } from "../views/lazyView";

/** How a modal is held. Without any of these it fills the window and slides up. */
export interface Container {
  /** A bottom sheet of at least this share of the window. */
  sheet?: number;
  /** The sheet is exactly that high, for content that scrolls by itself. */
  fixed?: true;
  frosted?: true;
  doneText?: TextKey;
  hideCloseButton?: true;
  hideHandle?: true;
  fade?: true;
  /** No ground of its own: the view draws its backdrop. */
  clear?: true;
  /** Orders open modals; 1000 unless given. */
  priority?: number;
  /** Only for what the lock or a call opens: no priority lifts a modal over the lock. */
  overLock?: true;
  /** Steps aside while a call fills the window. */
  yieldToActiveCall?: true;
  selfClearsCallBanner?: true;
  /** Closes when the app comes back from the background. */
  hideOnBackground?: true;
  /** Neither the back key nor a second show touches it. */
  insistent?: true;
  /** The property that is called, with `closeWith`, when the person sends the modal away. */
  close?: string;
  closeWith?: string;
  /** The property that is called when all modals are closed at once. */
  cleanUp?: string;
}

interface ModalRow<Name extends SlotName> extends Container {
  view: LazyView<PropsOfModal<Name>>;
  /** For a modal that is held according to its properties. */
  adapt?(props: PropsOfModal<Name>): Container;
}

export type ModalTable = { [Name in SlotName]: ModalRow<Name> };
