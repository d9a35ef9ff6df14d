/*
 * Hands a mail to the configured service as JSON, or writes it to a file in the data folder if
 * none is set. A failing service is logged, and the caller gets a refusal in its place.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { refuse } from "../refusal";
import type { Settings } from "../settings";
import { closedFolder } from "../store/closedToOthers";
import { describeFailure, postJson } from "./postJson";

/**
 * Posted as it stands, so these field names are what the mail service has to understand.
 */
interface Mail {
  to: string;
  subject: string;
  text: string;
}

export async function sendMail(
  settings: Settings,
  mail: Mail,
  stopping: AbortSignal,
): Promise<void> {
  if (!settings.mailUrl) return putInOutbox(settings, mail);
  try {
    await postJson(settings.mailUrl, mail, stopping);
  } catch (error) {
    settings.log(`The mail service failed: ${describeFailure(error)}`);
    refuse("mail_failed");
  }
}

async function putInOutbox({ dataFolder, log }: Settings, mail: Mail): Promise<void> {
  const outbox = closedFolder(join(dataFolder, "outbox"));
  // The nanosecond clock keeps two mails of the same millisecond apart.
  const file = join(outbox, `${Date.now()}-${process.hrtime.bigint()}.txt`);
  await writeFile(file, `To: ${mail.to}\nSubject: ${mail.subject}\n\n${mail.text}\n`);
  log(`No mail service is set (YARVO_MAIL_URL), so a mail was put in ${file}`);
}
