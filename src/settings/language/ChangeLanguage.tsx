/*
 * Lets the person mark a language and save it. A tap changes only the mark; saving fetches the
 * texts, tells the server, stores the code on this phone and offers a restart, in that order.
 */
import { useState } from "react";
import { apiService } from "@/api";
import { alertFailure } from "@/api/tellFailure";
import { fetchLocale, languageTag } from "@/assets/locales/languages";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefService, prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { untilCancelled } from "@/services/device/spinner";
import { isRefusedInCall, offerRestart } from "@/services/session/restart";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { showInList } from "@/ui/kit/frame/showInList";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { SettingPage } from "../page/SettingPage";

/** The new language is read by the next start, which may well be offline. */
async function save(code: string): Promise<void> {
  if (isRefusedInCall("CANNOT_CHANGE_LANGUAGE")) return;
  try {
    // The fetch comes before the code is stored. If it fails or gives nothing, the old language
    // stays, and the next start won't look for texts that never arrived.
    if (!(await untilCancelled(() => fetchLocale(code)))) return;
  } catch (error) {
    return alertFailure("Fetching a language", error, translateText("NO_NETWORK_CONNECTION"));
  }
  // Not waited for, so a slow server holds up neither the stored choice nor the restart.
  inBackground("Telling the server the language", apiService.updateUser({ language: code }));
  prefs.defaultLanguage.set(code);
  offerRestart("CANNOT_CHANGE_LANGUAGE");
}

export function ChangeLanguage() {
  // Read once, so the row that is scrolled into view stays the same while the mark moves. Without
  // a stored language it is "en".
  const [present] = useState(() => prefService.getDefaultLanguage() || "en");
  const [chosen, setChosen] = useState(present);
  // The first entry is taken for English and gets a fixed name and a block of its own, so the
  // order of the list matters. An empty list leaves both blocks empty.
  const [english, ...others] = globalState.languages;

  const row = ({ code, name, value }: (typeof globalState.languages)[number]) => (
    <SettingListItem
      key={code}
      ref={code === present ? showInList : undefined}
      text={name}
      value={<bdi lang={languageTag(code)}>{value}</bdi>}
      showAdded={code === chosen}
      DontShowArrow
      onClick={() => setChosen(code)}
    />
  );

  return (
    <SettingPage
      title="LANGUAGES"
      action={<TextButton onClick={() => void save(chosen)}>{translateText("SAVE")}</TextButton>}
    >
      <Block>{english && row({ ...english, name: "English (Default)" })}</Block>
      <Block>{others.map(row)}</Block>
    </SettingPage>
  );
}
