import { path } from "@/api/requests/path";
import { isRecord } from "@/wire/json";

/** What a slot's host offers to the layout's texts. */
export type SlotContext = Record<string, unknown>;

const BINDING = /\{\{\s*([\w.]+)\s*\}\}/g;
const LONE_BINDING = new RegExp(`^${BINDING.source}$`);

function lookUp(context: SlotContext, name: string): unknown {
  let found: unknown = context;
  for (const step of name.split(".")) {
    found = isRecord(found) && Object.hasOwn(found, step) ? found[step] : undefined;
  }
  return found;
}

/** Records and lists have no text form. */
export function textOf(value: unknown): string {
  return ["string", "number", "boolean"].includes(typeof value) ? String(value) : "";
}

function fillText(text: string, context: SlotContext): unknown {
  const lone = LONE_BINDING.exec(text)?.[1];
  if (lone) return lookUp(context, lone);
  return text.replace(BINDING, (_, name: string) => textOf(lookUp(context, name)));
}

/** Anybody chooses their own name: in an address it is one value, never host, path or query. */
function fillAddress(address: string, context: SlotContext): string {
  return address.replace(BINDING, (_, name: string) => path`${textOf(lookUp(context, name))}`);
}

export function resolveBindings(value: unknown, context: SlotContext): unknown {
  if (typeof value === "string") return fillText(value, context);
  if (Array.isArray(value)) return value.map((item) => resolveBindings(item, context));
  if (!isRecord(value)) return value;

  const addressKey = "type" in value ? "url" : "uri";
  return Object.fromEntries(
    Object.entries(value).map(([key, field]) => [
      key,
      key === addressKey && typeof field === "string"
        ? fillAddress(field, context)
        : resolveBindings(field, context),
    ]),
  );
}
