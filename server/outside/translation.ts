import { z } from "zod";
import { refuse } from "../refusal";
import type { Settings } from "../settings";
import { describeFailure, postJson } from "./postJson";

const translation = z.object({ translatedText: z.string() });

/** The text is a decrypted message: it is passed on, and neither kept nor logged. */
export async function translateToEnglish(
  { translateUrl, log }: Settings,
  text: string,
  stopping: AbortSignal,
) {
  if (!translateUrl) refuse("translation_unavailable");
  try {
    const reply = await postJson(translateUrl, { q: text, source: "auto", target: "en" }, stopping);
    return translation.parse(JSON.parse(reply));
  } catch (error) {
    log(`The translation service failed: ${describeFailure(error)}`);
    return refuse("translation_unavailable");
  }
}
