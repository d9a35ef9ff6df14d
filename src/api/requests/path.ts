import { ApiError } from "../errors";

const LONE_SURROGATES = /\p{Surrogate}/gu;

/** URL parsers resolve these also when the dots are escaped, so they can only be refused. */
const DOT_SEGMENT = /(^|[/\\])(\.|%2e){1,2}([/\\]|$)/i;

/** URL parsers drop tabs and line breaks, and blanks at the end, before they look for dots. */
const DROPPED_BY_PARSERS = /[\p{Cc} ]/gu;

/** Builds a path whose values can't change its structure: path`calls/${id}?key=${key}`. */
export function path(fixed: TemplateStringsArray, ...values: (string | number)[]): string {
  return String.raw({ raw: fixed }, ...values.map(escapeValue));
}

function escapeValue(value: string | number): string {
  const wellFormed = String(value).replace(LONE_SURROGATES, "\uFFFD");
  return encodeURIComponent(wellFormed).replaceAll("%40", "@");
}

/** Joins with exactly one slash, and throws for a path that would climb to another endpoint. */
export function joinUrl(baseUrl: string, relative: string): string {
  if (relative === "") return baseUrl;
  const segments = relative.replace(/[?#].*/s, "").replace(DROPPED_BY_PARSERS, "");
  if (DOT_SEGMENT.test(segments)) {
    throw new ApiError("not-sent", 'A request path may not hold a "." or ".." segment');
  }
  return `${baseUrl.replace(/\/$/, "")}/${relative.replace(/^\//, "")}`;
}
