/*
 * Checks `planStages` against a small made-up graph that has at least one root for every stage,
 * because a stage without roots makes the plan throw. `plan` turns the short notation into the
 * graph that `planStages` takes. The first table looks up single modules in the finished plan; the
 * other tests change a copy of the graph and expect the plan to fail.
 */
import { expect, test } from "vitest";
import { planStages } from "./stages";

/** Each module with what it imports; a "~" marks a lazy import. */
const APP: Record<string, string[]> = {
  "index.html": ["src/app/boot/main.ts"],
  "src/app/boot/main.ts": ["src/app/boot/earlyPad.ts", "~src/app/boot/boot.ts"],
  "src/app/boot/earlyPad.ts": ["src/wire/numbers.ts"],
  "src/app/boot/boot.ts": ["src/wire/numbers.ts", "src/device/index.ts", "~src/app/start.tsx"],
  "src/app/start.tsx": [
    "src/device/index.ts",
    "node_modules/react/index.js",
    "~src/assets/locales/de/index.ts",
    "~src/contacts/Rename.tsx",
    "~src/contacts/QrCode.tsx",
    "~src/ui/chat/media/Gallery.tsx",
    "~src/backup/screens/Restore.tsx",
  ],
  "src/app/lock.tsx": ["src/services/lock/lock.ts"],
  "src/services/lock/lock.ts": ["src/db/accounts/lockouts.ts", "~src/services/lock/opening.ts"],
  "src/app/engines.tsx": ["src/db/index.ts"],
  "src/account/register/RegisterNumber.tsx": [
    "src/db/index.ts",
    "src/ui/kit/useLongPress.ts",
    "src/ui/kit/useCopy.ts",
  ],
  "node_modules/socket.io-client/index.js": [],
  "src/ui/home/HomeScreen.tsx": ["src/ui/kit/useLongPress.ts", "~src/ui/home/deeds.ts"],
  "src/ui/home/deeds.ts": ["src/db/index.ts", "src/ui/kit/useCopy.ts"],
  "src/ui/chat/pair/Chat.tsx": ["node_modules/virtua/index.js", "~node_modules/player/index.js"],
  "src/ui/chat/preview/ChatImageModal.tsx": [],
  "src/contacts/Rename.tsx": ["node_modules/virtua/index.js", "~src/contacts/Confirm.tsx"],
  "src/contacts/QrCode.tsx": ["node_modules/qr/index.js", "~src/contacts/QrHelp.tsx"],
};

/**
 * "~src/app/start.tsx" becomes the lazy import src/app/start.tsx. A module that is only imported,
 * such as src/device/index.ts, gets no entry of its own and counts as one that imports nothing.
 */
function plan(app: typeof APP) {
  const sorted = (all: string[]) => ({
    imports: all.filter((path) => !path.startsWith("~")),
    lazyImports: all.filter((path) => path.startsWith("~")).map((path) => path.slice(1)),
  });
  return planStages(new Map(Object.entries(app).map(([path, all]) => [path, sorted(all)])));
}

// The reasons for `undefined` differ. QrCode brings in qr, a library of no stage, while Rename's
// virtua has already come with the chat. QrHelp would be light, but lies behind QrCode and is
// never reached. Gallery has /media/ in its path; the player, the language and Restore lie outside
// the rooms.
test.each([
  ["the page's own script", "src/app/boot/main.ts", undefined],
  ["what that shares with others", "src/wire/numbers.ts", "pad"],
  ["what the boot imports", "src/device/index.ts", "boot"],
  ["what two stages import", "src/db/index.ts", "engines"],
  ["what the chat list is drawn with", "src/ui/kit/useLongPress.ts", "list"],
  ["what the sign-up and the list's deeds share", "src/ui/kit/useCopy.ts", "engines"],
  ["a light screen", "src/contacts/Rename.tsx", "more-contacts"],
  ["what that one opens", "src/contacts/Confirm.tsx", "more-contacts"],
  ["a screen with a library of its own", "src/contacts/QrCode.tsx", undefined],
  ["what only that one opens", "src/contacts/QrHelp.tsx", undefined],
  ["a library that is loaded lazily", "node_modules/player/index.js", undefined],
  ["a language", "src/assets/locales/de/index.ts", undefined],
  ["a screen for media", "src/ui/chat/media/Gallery.tsx", undefined],
  ["another room's screen", "src/backup/screens/Restore.tsx", undefined],
])("the stage of %s", (_, path, stage) => {
  expect(plan(APP).get(path)).toBe(stage);
});

test("the build fails when a stage has lost its modules", () => {
  // Chat.tsx is the only root of its stage here, so without it the pattern matches nothing.
  const { "src/ui/chat/pair/Chat.tsx": _moved, ...rest } = APP;
  expect(() => plan(rest)).toThrow('"chat"');
});

test.each([
  ["the start page", ["src/app/boot/boot.ts", "src/device/index.ts"]],
  ["the lock", ["src/app/lock.tsx", "src/services/lock/lock.ts", "src/db/accounts/lockouts.ts"]],
  ["the chat list", ["src/ui/home/HomeScreen.tsx", "src/ui/kit/useLongPress.ts"]],
])(
  "the build fails when %s would load what only follows a PIN, and says by which way",
  (_, way) => {
    const last = way.at(-1) ?? "";
    // One eager import now leads from the stage's root to a module that AFTER_LOCK bars, as in
    // lock.tsx → lock.ts → lockouts.ts → src/db/index.ts.
    const app = { ...APP, [last]: ["src/db/index.ts"] };
    expect(() => plan(app)).toThrow([...way, "src/db/index.ts"].join("\n  → "));
  },
);
