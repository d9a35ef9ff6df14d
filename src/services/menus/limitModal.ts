import { EAllModals, emitModalData } from "@/core/modals";
import { enumeration, type ValueOf } from "@/wire/enumeration";

export const ELimitType = enumeration("group_notes_info");
export type ELimitType = ValueOf<typeof ELimitType>;

export function showLimitModal(limitType: ELimitType): void {
  const callBack = () => emitModalData(EAllModals.limitModal, false);
  emitModalData(EAllModals.limitModal, true, { limitType, callBack });
}
