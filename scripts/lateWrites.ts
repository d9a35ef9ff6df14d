/** Finds what writes into the own record after a wait, by which time another account may have signed in. */
import { parseAst } from "vite";

/** Ends the session whose record it empties, and the next sign-in waits for it. */
const OWN_TURN = "src/services/session/leaveAccount.ts";

const WRITES = /\bcorvelService\s*\.(?:set|merge)\(/;
const ASKS = /\bisSame\w*\(\)|[!=]== (?:account|currentUserNumber\(\))|\bassertS\w+\(/;

interface Node {
  type: string;
  start: number;
  end: number;
}

const isNode = (value: unknown): value is Node =>
  typeof value === "object" && value !== null && "type" in value;
const childrenOf = (node: Node): Node[] => Object.values(node).flat().filter(isNode);

/** Where the code goes on after its last wait before `place`, in the function that stands around it. */
function lastWaitBefore(place: number, within: Node): number | undefined {
  let last: number | undefined;
  function look(node: Node): void {
    const isAround = node.start <= place && place < node.end;
    if (/Function/.test(node.type)) {
      if (!isAround) return;
      last = undefined;
    }
    // Nothing comes after a `return`.
    if (node.type === "ReturnStatement" && !isAround) return;
    for (const child of childrenOf(node)) look(child);
    if (node.type === "AwaitExpression" && node.end <= place) last = node.end;
  }
  look(within);
  return last;
}

export function lateWritesIn(files: ReadonlyMap<string, string>): string[] {
  const faults: string[] = [];
  for (const [file, text] of files) {
    const isAsked = file.startsWith("src/") && !file.includes(".test.") && file !== OWN_TURN;
    if (!isAsked || !WRITES.test(text)) continue;
    const program = parseAst(text, { lang: file.endsWith("x") ? "tsx" : "ts" });
    for (const { index } of text.matchAll(new RegExp(WRITES, "g"))) {
      const resumed = lastWaitBefore(index, program);
      if (resumed === undefined || ASKS.test(text.slice(resumed, index))) continue;
      const line = text.slice(0, index).split("\n").length;
      faults.push(`${file}:${line} writes into the record of whoever is signed in after a wait`);
    }
  }
  return faults;
}
