import { globalState } from "@/core/globalState";
import { language } from "@/core/texts";
import { openLink } from "./openLink";

const SITE_LANGUAGES: Record<string, string> = { zhs: "zh-Hans", zht: "zh-Hant" };

/** The web site's pages, in the language and the theme of the app. */
export function openSitePage(page: "faq" | "privacy-policy" | "terms"): void {
  const query = new URLSearchParams({
    lang: SITE_LANGUAGES[language] ?? language,
    t: `t${globalState.theme}`,
  });
  openLink(`${globalState.siteUrl}/${page}?${query}`);
}
