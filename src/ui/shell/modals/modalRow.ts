import type { AnswerOf, CallbackOf, PropsOfModal, SlotName } from "@/core/modals";
import type { TextKey } from "@/core/texts";
import type { LazyView } from "../views/lazyView";
import type { WhileConcealing } from "../views/whileConcealing";

/** Which of two open modals lies on top. An opener's `modalPriority` counts on the same scale. */
export const RANKS = {
  /** Under every other modal. */
  beneath: 10,
  page: 1000,
  /** A page that another page opens. */
  subPage: 1003,
  /** Viewers of media, and notices that may come at any time. */
  viewer: 99_999,
  /** Menus, pickers and questions, which a viewer opens too. */
  prompt: 200_001,
  overPrompts: 200_005,
  duringCall: 1_000_000,
  pinRecovery: 99_999_999,
  passwordCheck: 999_999_999_999,
} as const;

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
  /** Takes all of a phone that lies on its side. */
  wide?: true;
  /** "page" unless given. */
  rank?: keyof typeof RANKS;
  /** Only for what the lock or a call opens: no rank lifts a modal over the lock. */
  overLock?: true;
  /** Steps aside while a call fills the window. */
  yieldToActiveCall?: true;
  /** Goes once the app was left for long, as screens on which somebody proves an account begin anew. */
  endsWhenLeft?: true;
  /** Closes when the app comes back from the background. */
  hideOnBackground?: true;
  /** The back key leaves the modals under it open, as it does under a sheet. */
  closesAlone?: true;
  /** Neither the back key nor a second show touches it. */
  insistent?: true;
}

/** The callback for when the person sends the modal away, and what it is called with. */
type Closing<Name extends SlotName> =
  | { close?: never; closeWith?: never }
  | {
      [Key in CallbackOf<Name>]: { close: Key; closeWith?: AnswerOf<Name, Key> };
    }[CallbackOf<Name>];

export interface ModalRow<Name extends SlotName> extends Container {
  concealing: WhileConcealing;
  view: LazyView<PropsOfModal<Name>>;
  /** For a modal that is held according to its properties. */
  adapt?(props: PropsOfModal<Name>): Container;
  /** The callback for when all modals are closed at once. */
  cleanUp?: CallbackOf<Name>;
}

export type ModalTable = { [Name in SlotName]: ModalRow<Name> & Closing<Name> };
