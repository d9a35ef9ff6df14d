import * as z from "zod/mini";
import { prefService } from "@/core/prefs";
import type { Tutorial } from "@/core/store/types";
import { isRecord } from "@/wire/json";
import { tutorialsClient } from "../requests/clients";
import { sendRenewing } from "../requests/userForms";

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
  const body = { lang, page, size };
  return tutorialsIn(
    await sendRenewing(tutorialsClient, { method: "POST", path: "tutorials", body }),
  );
}
