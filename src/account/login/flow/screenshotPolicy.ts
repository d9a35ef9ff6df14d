import { dbService } from "@/db";
import { ESSBlockMode } from "@/wire/enums";

/** In the order of the server's codes. */
const MODES = [
  ESSBlockMode.OFF,
  ESSBlockMode.BLOCK_EVERYONE,
  ESSBlockMode.EVERYONE_EXCLUDE,
  ESSBlockMode.SPECIFIC_CONTACT,
];

/** The server keeps only the mode; the list that goes with it is the one stored here. */
export async function restoreSsBlockSetting(ssPolicy: number, account: string): Promise<void> {
  const mode = MODES[ssPolicy];
  if (!mode) return;
  const stored = await dbService.getSsBlockGlobalSetting();
  const policy = {
    mode,
    excludedNumbers: mode === ESSBlockMode.EVERYONE_EXCLUDE ? stored.excludedNumbers : [],
    specificNumbers: mode === ESSBlockMode.SPECIFIC_CONTACT ? stored.specificNumbers : [],
  };
  await dbService.saveSsBlockGlobalSetting(policy, account);
  await dbService.applyGlobalSsBlockToFriends(policy, account);
}
