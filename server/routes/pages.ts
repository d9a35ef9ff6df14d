/*
 * Serves a few static HTML pages and their stylesheet. When the routes are set up, the files are
 * read from disk and put into a common frame, and the results stay in memory, so a changed file
 * shows after a restart. A request then has nothing left to do but the theme, whose name comes in
 * the query, is looked up in a fixed table, and goes on into the links between the pages.
 */
import { readFileSync } from "node:fs";
import { DAY } from "../time";
import type { Workplace } from "./family";

const PAGES = {
  faq: "Questions and answers",
  "privacy-policy": "Privacy policy",
  terms: "Terms and conditions",
} as const;

/**
 * All is forbidden first, so whatever else a page comes to need, even a script, must be added
 * here.
 */
const POLICY = [
  "default-src 'none'",
  "style-src 'self'",
  "img-src 'self'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join("; ");

/** The app names its theme, and the links pass it on; anybody else gets his browser's. */
const THEMES: Record<string, string | undefined> = { tdark: "dark", tlight: "light" };
/**
 * Matches the empty spot before the closing quote, so replacing it inserts text there.
 */
const LINK = /(?<=href="\/(?:faq|privacy-policy|terms))(?=")/g;

const read = (file: string) => readFileSync(new URL(`../pages/${file}`, import.meta.url), "utf8");

function draw(title: string, content: string): string {
  const links = Object.entries(PAGES).map(([page, name]) => `<a href="/${page}">${name}</a>`);
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1, viewport-fit=cover">
<title>${title} – Yarvo</title>
<link rel="icon" href="/icons/app-icon.svg" type="image/svg+xml">
<link rel="stylesheet" href="/page.css">
</head>
<body>
<img src="/icons/app-icon.svg" alt="Yarvo">
<main>
${content}</main>
<nav>${links.join("\n")}</nav>
</body>
</html>
`;
}

function inTheme(text: string, name: string): string {
  // Object.hasOwn keeps inherited names such as "constructor" from passing for a theme.
  const theme = Object.hasOwn(THEMES, name) && THEMES[name];
  if (!theme) return text;
  return text.replace("<html", `<html data-theme="${theme}"`).replace(LINK, `?t=${name}`);
}

/** The pages to which the app links. */
export function pageRoutes({ app, settings }: Workplace): void {
  const days = Math.round(settings.mediaLifeMs / DAY);
  const mediaDays = days === 1 ? "one day" : `${days} days`;
  const style = read("page.css");

  for (const [page, title] of Object.entries(PAGES)) {
    const text = draw(title, read(`${page}.html`).replace("{{mediaDays}}", mediaDays));
    // Without t the name is "undefined", which is no theme, so the page goes out plain.
    app.get<{ Querystring: { t?: unknown } }>(`/${page}`, ({ query }, reply) =>
      reply
        .headers({
          "Content-Type": "text/html; charset=utf-8",
          "Content-Security-Policy": POLICY,
          "X-Content-Type-Options": "nosniff",
          "Referrer-Policy": "no-referrer",
          "Cache-Control": "no-cache",
        })
        .send(inTheme(text, String(query.t))),
    );
  }
  app.get("/page.css", (_, reply) => reply.type("text/css").send(style));
}
