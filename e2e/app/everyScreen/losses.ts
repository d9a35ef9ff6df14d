/** Goes back from each form that is half filled in, as by a slip. */
import type { Phone } from "../../harness";
import type * as EveryScreen from "./probe";

/** Chats keep a draft, and a contact's number or the code from a mail is soon typed again. */
const MAY_LOSE = ["chat", "groupChat", "searchByYarvoNumber", "twoFactorVerification"];

/** Behind these choices there is something to write. */
const LEADS_TO_FIELD: Record<string, string> = { ReportUser: "Something else" };

/** Neither searches nor passwords. */
const FIELDS = ["textarea", "input:not([type])", "input[type=text]", "input[type=email]"]
  .map((kind) => `${kind}:visible:enabled:not([readonly])`)
  .join();

const PATIENCE_MS = 3000;

/** Digits go into every field, also where a Quon is asked for. */
const TYPED = "482905317";

/** A single short line, such as a name, may go without a word. */
const takesMuch = (fields: Element[]) =>
  fields.length > 1 ||
  fields.some((field) => !(field instanceof HTMLInputElement) || field.maxLength > 200);

export async function findLosses(phone: Phone, screen: EveryScreen.Screen): Promise<string[]> {
  const { page } = phone;
  const inside = phone.probe<typeof EveryScreen>();
  const shown = page.locator(await inside.selectorOf(screen));
  const choice = LEADS_TO_FIELD[screen.name];
  if (choice) await shown.getByRole("button", { name: choice }).click();
  const fields = shown.locator(FIELDS);
  if (MAY_LOSE.includes(screen.name) || !(await fields.evaluateAll(takesMuch))) return [];
  for (const field of await fields.all()) await field.fill(TYPED);

  const question = page.getByRole("alertdialog", { name: /^(Discard|Save) / });
  const becomes = (state: "visible" | "detached") =>
    question.waitFor({ state, timeout: PATIENCE_MS }).then(
      () => true,
      () => false,
    );
  await page.keyboard.press("Escape");
  if (!(await becomes("visible"))) return ["the back key takes what was typed, and asks nothing"];
  await page.keyboard.press("Escape");
  if (!(await becomes("detached"))) return ["the back key doesn't close the question"];

  const back = shown.getByTestId("back").or(shown.getByRole("button", { name: "Close" }));
  const save = shown.getByRole("button", { name: "Save", exact: true });
  const isMeant = (await save.count()) > 0 && (await back.textContent()) === "Cancel";
  if (isMeant || (await back.count()) === 0) return [];
  await back.click();
  if (!(await becomes("visible"))) return ["the header takes what was typed, and asks nothing"];
  await inside.takeAway(screen);
  return (await becomes("detached")) ? [] : ["the question stays when the form goes by itself"];
}
