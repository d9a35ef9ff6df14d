/*
 * Opens a modal that is handed the kind of limit, and returns without waiting for an answer.
 */
import { askModal } from "@/core/modals";
import { enumeration, type ValueOf } from "@/wire/enumeration";

export const ELimitType = enumeration("group_notes_info");
export type ELimitType = ValueOf<typeof ELimitType>;

export function showLimitModal(limitType: ELimitType): void {
  void askModal("limitModal", "callBack", { limitType });
}
