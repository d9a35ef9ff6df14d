import { languageTag } from "@/assets/locales/languages";
import { globalState } from "@/core/globalState";
import { language } from "@/core/texts";
import { openLink } from "./openLink";

/** The web site's pages, in the language and the theme of the app. */
export function openSitePage(page: "faq" | "privacy-policy" | "terms"): void {
  const query = new URLSearchParams({
    lang: languageTag(language),
    t: `t${globalState.theme}`,
  });
  openLink(`${globalState.siteUrl}/${page}?${query}`);
}
