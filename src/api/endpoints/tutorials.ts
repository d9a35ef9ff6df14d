import * as z from "zod/mini";
import { prefService } from "@/core/prefs";
import type { Tutorial } from "@/core/store/types";
import { isRecord } from "@/wire/json";
import { tutorialsClient } from "../requests/clients";
import type { HttpRequest } from "../requests/http";
import { sendRenewing } from "../requests/userForms";

/** The tutorials may lie on a host of their own, far from the account's. */
const TUTORIALS_DEADLINE_MS = 20_000;

/** Resolves with the answer's body as it came: this service has no envelope. */
function sender(method: HttpRequest["method"]) {
  return (path: string, body?: unknown): Promise<unknown> =>
    sendRenewing(tutorialsClient, { method, path, body, deadlineMs: TUTORIALS_DEADLINE_MS });
}

export const tutorialsGet = sender("GET");
export const tutorialsPost = sender("POST");
export const tutorialsPut = sender("PUT");
export const tutorialsPatch = sender("PATCH");
export const tutorialsDelete = sender("DELETE");

const tutorial = z.object({
  category: z.catch(z.string(), ""),
  url: z.string(),
  title: z.catch(z.string(), ""),
  description: z.catch(z.string(), ""),
});

/** The list comes bare, or as `data`, or as `data.items`. An entry that can't be played is dropped. */
function tutorialsIn(reply: unknown): Tutorial[] {
  const data = isRecord(reply) ? reply.data : reply;
  const items = isRecord(data) ? data.items : data;
  if (!Array.isArray(items)) return [];
  return items.flatMap((item) => {
    const parsed = tutorial.safeParse(item);
    return parsed.success ? [parsed.data] : [];
  });
}

export async function getTutorials({
  lang = prefService.getDefaultLanguage() || "en",
  page = 1,
  size = 50,
} = {}): Promise<Tutorial[]> {
  return tutorialsIn(await tutorialsPost("tutorials", { lang, page, size }));
}
