import { spawnSync } from "node:child_process";
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join, resolve } from "node:path";
import { expect, onTestFinished, test } from "vitest";

const RULES = ["biome.json", "scripts/rooms.grit", "tsconfig.json", "package.json", ".gitignore"];

/** Lints a small house of its own, under this project's rules. Each file imports one other. */
function lint(imports: Record<string, string>): string {
  const house = mkdtempSync(join(tmpdir(), "yarvo-floors-"));
  onTestFinished(() => rmSync(house, { recursive: true }));
  for (const file of RULES) {
    cpSync(file, join(house, file));
  }
  for (const [file, imported] of Object.entries(imports)) {
    mkdirSync(dirname(join(house, file)), { recursive: true });
    writeFileSync(join(house, file), `import { b } from "${imported}";\nexport const a = b;\n`);
  }
  const biome = resolve("node_modules/@biomejs/biome/bin/biome");
  const args = [biome, "lint", "--reporter=github"];
  return spawnSync(process.execPath, args, { cwd: house, encoding: "utf8" }).stdout;
}

test.each([
  ["src/core/a.ts", "@/db"],
  ["src/core/deep/a.ts", "../../db/engine/execute"],
  ["src/wire/a.ts", "../device"],
  ["src/messaging/a.ts", "@/ui/kit/Button"],
  ["src/groups/a.ts", "./screens/GroupChat"],
  ["src/ui/kit/a.ts", "../shell/routes"],
  ["src/account/a.ts", "@/app/start"],
  ["src/app/a.ts", "@server/store"],
  ["server/a.ts", "@/core/clock"],
])("%s may not import %s", (file, imported) => {
  expect(lint({ [file]: imported })).toMatch(/noRestrictedImports|leaves its room/);
});

test("imports may go down and sideways", () => {
  const imports = {
    "src/db/a.ts": "@/core/clock",
    "src/db/deep/a.ts": "../settings",
    "src/wire/a.ts": "@phosphor-icons/core",
    "src/groups/screens/a.ts": "@/ui/kit/Button",
    "src/account/a.ts": "@/ui/shell/routes",
    "server/a.ts": "@/wire/enums",
  };
  expect(lint(imports)).toBe("");
});

test("imports may not go round", () => {
  expect(lint({ "src/db/a.ts": "@/api/b", "src/api/b.ts": "@/db/a" })).toContain("noImportCycles");
});
