/*
 * Tries the rules of `faultsIn` on made-up files, given as a map from path to source text, so
 * nothing is read from the disk. Most tests pair a text that must be reported with a close variant
 * that must pass, which shows where a rule ends. The expected strings are fragments of the
 * messages, so rewording a message can break a test here.
 */
import { expect, test } from "vitest";
import { faultsIn } from "./floors";

/**
 * All faults become one string: an empty one means that no rule at all objected, not just the rule
 * under test.
 */
const check = (files: Record<string, string>) =>
  faultsIn(new Map(Object.entries(files))).join("\n");
/**
 * The import is spread over three lines, so a rule that reads line by line would miss its source.
 */
const importing = (source: string, name = "b") => `import {\n  ${name},\n} from "${source}";\n`;

// "climbs" is also part of "climbs inside its room", so the rows with the short form would accept
// either message.
test.each([
  ["src/core/a.ts", "@/db", "climbs"],
  ["src/core/deep/a.ts", "../../db/engine/execute", "climbs"],
  ["src/wire/a.ts", "../device", "climbs"],
  ["src/messaging/friends/a.ts", "../send/text", "climbs inside its room"],
  ["server/store/deep/a.ts", "@server/socket/post", "climbs inside its room"],
  ["src/db/a.ts", "../core/clock", "leaves its room"],
  ["src/messaging/a.ts", "@/ui/kit/Button", "climbs"],
  ["src/groups/a.ts", "./screens/GroupChat", "climbs"],
  ["src/ui/kit/a.ts", "../shell/ports", "climbs"],
  ["src/ui/shell/a.ts", "@/account/lock/PinLock", "climbs"],
  ["src/ui/home/a.ts", "@/ui/chat/screen/Chat", "climbs"],
  ["src/ui/chat/a.ts", "@/groups/screens/GroupChat", "climbs"],
  ["src/account/a.ts", "@/app/start", "climbs"],
  ["src/app/a.ts", "@server/store", "climbs"],
  ["server/a.ts", "@/core/time/clock", "only src/wire"],
  ["testing/a.ts", "../e2e/harness/world", "climbs"],
  ["src/calls/a.ts", "socket.io-client", "no way to the socket"],
  ["src/groups/a.ts", "@/transport/outgoing/outbox", "no way to the socket"],
  ["src/settings/a.ts", "@/services", "commonService"],
  ["src/attic/a.ts", "react", "has no floor"],
  ["src/messaging/attic/a.ts", "react", "has no floor"],
])("%s may not import %s", (file, source, fault) => {
  // The imported file isn't in the map, so these faults have to be found without it.
  expect(check({ [file]: importing(source) })).toContain(fault);
});

test("nor may the socket be driven over the event bus", () => {
  const text = importing("@/core/commands", "socketEventEmiiter");
  expect(check({ "src/groups/a.ts": text })).toContain("no way to the socket");
});

// The second text breaks before the dot, so the call has to be recognised across lines.
test.each([
  'prefService.getSetting("key")',
  "device.credentials\n  .setInternetCredentialsForServer(name, value)",
])("only the declarations may say %s", (text) => {
  expect(check({ "src/groups/a.ts": text })).toContain("raw key");
  // The same text passes in src/core/prefs and in a test.
  expect(check({ "src/core/prefs/a.ts": text, "src/groups/a.test.ts": text })).toBe("");
});

test("a refusal that is caught is asked for its reason", () => {
  const careless = "if (error instanceof RefusalError) return null;";
  const careful = "if (error instanceof RefusalError) return refusalText(error.data);";
  expect(check({ "src/groups/a.ts": careless })).toContain("takes any refusal for a no");
  expect(check({ "src/groups/a.ts": careful, "src/api/a.ts": careless })).toBe("");
});

test("imports may go down and sideways", () => {
  const files = {
    "src/db/a.ts": importing("@/core/time/clock") + importing("@/api"),
    "src/db/messages/a.ts": importing("../settings"),
    "src/db/a.test.ts": importing("@testing/phones/phone"),
    "src/wire/a.ts": importing("@phosphor-icons/core"),
    "src/groups/screens/a.ts": importing("@/ui/chat/screen/Chat") + importing("@/groups/send"),
    "src/account/a.ts": importing("@/ui/shell/ports") + importing("@/transport"),
    "server/a.ts": importing("@/wire/enums") + importing("./socket/post"),
    "server/store/a.ts": importing("../settings") + importing("./deep/b"),
    "server/socket/a.ts": importing("../store/a"),
    "server/store/a.test.ts": importing("../socket/a"),
  };
  expect(check(files)).toBe("");
});

// Going from src/db to src/api is allowed by itself, as the test above shows; the fault here is
// the way back. The last text is put together from pieces, so that this file's own source doesn't
// contain the call.
test.each([
  importing("@/api"),
  'import type { B } from "@/api";',
  'export * from "@/api";',
  'import "@/api";',
  `const later = () => ${"import"}("@/api");`,
])("imports may not go round by %s", (text) => {
  const files = { "src/db/a.ts": text, "src/api/index.ts": importing("@/db/a") };
  expect(check(files)).toContain("src/db/a.ts → src/api/index.ts → src/db/a.ts");
});

// The first pair differs in its ending as well, so names have to be compared without it.
test("two files may not have one name on a disk that ignores capitals", () => {
  expect(check({ "src/db/Log.tsx": "", "src/db/log.ts": "" })).toContain("capitals");
  expect(check({ "src/db/log.ts": "", "src/db/log.test.ts": "" })).toBe("");
});

test("whoever starts a worker says how long it may keep silent", () => {
  const start = 'const worker = new Worker(new URL("./a.worker.ts", import.meta.url));';
  expect(check({ "src/device/a.ts": start })).toContain("may never come");
  // The constant is enough for the rule, even though nothing in this text uses it.
  expect(check({ "src/device/a.ts": `const SILENCE_MS = 1000;${start}` })).toBe("");
});

test("no video may float over the lock", () => {
  const onPlay = "onPlay={() => play()} />";
  expect(check({ "src/ui/chat/A.tsx": `<video src={url} ${onPlay}` })).toContain("float");
  expect(check({ "src/ui/chat/A.tsx": `<video disablePictureInPicture ${onPlay}` })).toBe("");
});

// A `behavior` that is passed to `scrollTo` takes precedence over the style sheet's
// `scroll-behavior`, so a media query there couldn't stop the glide.
test("nothing glides for whoever wants little motion", () => {
  const scrollWith = (options: string) => ({ "src/ui/chat/a.ts": `list.scrollTo({ ${options} })` });
  expect(check(scrollWith('top: 0, behavior: "smooth"'))).toContain("isMotionWelcome");
  expect(check(scrollWith("top: 0"))).toBe("");
});

// SQL fills a column that an INSERT leaves out with its default or NULL, so a forgotten one may
// raise no error.
test("a statement that inserts is asked for each column", () => {
  const text = 'write("INSERT INTO settings (settingName) VALUES (?)");';
  expect(check({ "src/db/a.ts": text })).toContain("a new column");
});
