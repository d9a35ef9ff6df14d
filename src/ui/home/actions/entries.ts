/** The ways in that several places of the home screen offer. */
import { alertService } from "@/core/alerts";
import { globalState } from "@/core/globalState";
import { askModal, EAllModals, emitModalData } from "@/core/modals";
import { language, translateText } from "@/core/texts";
import { addresses } from "@/services/links/addresses";
import { openLink } from "@/services/links/openLink";

const SITE_LANGUAGES: Record<string, string> = { zhs: "zh-Hans", zht: "zh-Hant" };

export function showAddFriendOptions(): void {
  void askModal("AddFriendOptions", "callBack", {});
}

export function showCreateGroup(): void {
  emitModalData(EAllModals.CreateGroupModal, true, { isNewGroup: true });
}

export function openFaq(): void {
  const query = new URLSearchParams({
    lang: SITE_LANGUAGES[language] ?? language,
    t: `t${globalState.theme}`,
  });
  if (addresses.site) openLink(`${addresses.site}/faq?${query}`);
  else alertService.show(translateText("NOT_AVAILABLE_HERE"));
}
