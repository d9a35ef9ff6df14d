import { deleteSettingByName, getSettingByName, setSettingByName } from "./settings";

/** Says that a decoy or the reverse PIN was the last that opened the app, also after a restart. */
const MARK = "reversePinApplied";

export const markConcealed = () => setSettingByName(MARK, true);

export const unmarkConcealed = () => deleteSettingByName(MARK);

export const isMarkedConcealed = async (): Promise<boolean> =>
  Boolean(await getSettingByName(MARK));
