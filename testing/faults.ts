import { afterAll, afterEach } from "vitest";

let faults: unknown[] = [];
let foreseen: RegExp[] = [];

/** For a test that breaks something on purpose: faults that match don't fail it. */
export function expectFaults(pattern: RegExp): void {
  foreseen.push(pattern);
}

/** Hands over the faults reported so far, which then no longer fail the test. */
export function takeFaults(): unknown[] {
  return faults.splice(0);
}

function judge(): void {
  const unforeseen = faults.filter((fault) => !foreseen.some((known) => known.test(String(fault))));
  faults = [];
  if (unforeseen.length > 0) throw new AggregateError(unforeseen, "A fault was reported");
}

/** What would be a crash report on a phone, or a fault in the server's log, fails the test in which it happens. */
export function failOnFaults(): void {
  globalThis.reportError = (fault) => void faults.push(fault);
  afterEach(() => {
    try {
      judge();
    } finally {
      foreseen = [];
    }
  });
  afterAll(judge);
}
