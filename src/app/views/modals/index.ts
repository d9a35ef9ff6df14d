import type { ModalTable } from "@/ui/shell/modals/modalRow";
import { accountModals } from "./account";
import { callsModals } from "./calls";
import { chatModals } from "./chat";
import { contactsModals } from "./contacts";
import { groupsModals } from "./groups";
import { homeModals } from "./home";
import { mediaModals } from "./media";
import { noticesModals } from "./notices";
import { settingsModals } from "./settings";

/** The view of each modal, and how it is held. A row stands in the file of its room. */
export const modals: ModalTable = {
  ...accountModals,
  ...contactsModals,
  ...homeModals,
  ...chatModals,
  ...mediaModals,
  ...groupsModals,
  ...callsModals,
  ...settingsModals,
  ...noticesModals,
};
