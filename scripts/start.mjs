// `npm start`: installs, builds and serves, in one process from here on.
import { spawnSync } from "node:child_process";
import "./install.mjs";

const PARENT = process.ppid;

console.log("Building the app…");
const vite = ["node_modules/vite/bin/vite.js", "build", "--logLevel", "warn"];
const { status } = spawnSync(process.execPath, vite, { stdio: "inherit" });
if (status !== 0) process.exit(1);

const { register } = await import("tsx/esm/api");
register();
await import("../server/main.ts");

// When npm gets a signal, it passes that only to the shell between us, which ends without a word.
// So this watches whether its parent is still there.
const watch = setInterval(() => {
  if (process.ppid !== PARENT) process.kill(process.pid, "SIGTERM");
}, 500);
for (const signal of ["SIGINT", "SIGTERM"]) process.once(signal, () => clearInterval(watch));
