// Installs what is missing: the packages and, with --browser, Chromium; with --firefox, that too.
// Plain JavaScript, because it runs before anything is installed.
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { findChromium, findFirefox, HOW_TO_GET_FIREFOX, isFirefoxRequired } from "./browsers.mjs";

/**
 * Major and minor, compared as numbers: 20.9 is older than 20.19, though as text it would sort
 * after it.
 */
const OLDEST_NODE = [20, 19];
/**
 * Holds the SHA-256 of the package-lock.json last installed. It lies in node_modules, so whoever
 * deletes that folder also makes the next run install again.
 */
const INSTALLED_LOCK = "node_modules/.installed-lock";
const BROWSER_PACKAGES = [
  "chromium",
  "chromium-headless-shell",
  "fonts-roboto-unhinted",
  "fonts-noto-color-emoji",
];

/**
 * Ends the process, so callers need no `return` after it.
 */
function fail(message) {
  console.error(message);
  process.exit(1);
}

function succeeds(command, args) {
  const { status } = spawnSync(command, args, {
    // Progress goes to stderr, so that `npm run bench -- --json` prints its figures alone.
    stdio: ["ignore", process.stderr, process.stderr],
    shell: process.platform === "win32",
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
  });
  // The status is null when the program couldn't be started or a signal ended it, so that counts
  // as a failure too and nothing is thrown.
  return status === 0;
}

/** False where that isn't ours to do, or fails. */
function installFromSystem(packages) {
  // Windows has no `getuid`, so the optional call gives undefined there and the chain stops before
  // apt-get.
  return (
    process.getuid?.() === 0 &&
    existsSync("/usr/bin/apt-get") &&
    succeeds("apt-get", ["update", "-qq"]) &&
    succeeds("apt-get", ["install", "-y", "-qq", "--no-install-recommends", ...packages])
  );
}

function checkNode() {
  const [major, minor] = process.versions.node.split(".").map(Number);
  if (major < OLDEST_NODE[0] || (major === OLDEST_NODE[0] && minor < OLDEST_NODE[1])) {
    fail(`Yarvo needs Node ${OLDEST_NODE.join(".")} or later; this is ${process.versions.node}.`);
  }
}

function installPackages() {
  const lock = createHash("sha256").update(readFileSync("package-lock.json")).digest("hex");
  if (existsSync(INSTALLED_LOCK) && readFileSync(INSTALLED_LOCK, "utf8") === lock) return;
  console.error("Installing the packages, which takes a minute or two…");
  if (!succeeds("npm", ["ci", "--include=dev", "--loglevel=error"])) {
    fail('"npm ci" failed. Mend what it reports and try again.');
  }
  // Only after `npm ci` has succeeded: it empties node_modules first, which would take an earlier
  // mark with it, and a mark left after a failure would make the next run skip the install.
  writeFileSync(INSTALLED_LOCK, lock);
}

function installBrowser() {
  if (findChromium() || installFromSystem(BROWSER_PACKAGES)) return;
  fail(
    "The browser tests need Chromium. Install it (on Debian: sudo apt-get install chromium) " +
      "or name its program in YARVO_CHROMIUM.",
  );
}

function installFirefox() {
  if (findFirefox() || installFromSystem(["firefox-esr"])) return;
  // `fail` exits here. Where Firefox isn't required, the run goes on and still ends well.
  if (isFirefoxRequired) fail(`With CI=true the tests need Firefox. ${HOW_TO_GET_FIREFOX}`);
  console.error(`There is no Firefox, so its tests will be skipped. ${HOW_TO_GET_FIREFOX}`);
}

checkNode();
installPackages();
if (process.argv.includes("--browser")) installBrowser();
if (process.argv.includes("--firefox")) installFirefox();
