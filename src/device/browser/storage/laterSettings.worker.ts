import { raiseFailures } from "../workerFailures";
import { readLater } from "./sealedRecords";

raiseFailures();

/** The first use of any format takes the browser longer than a whole screen to draw. The page shares what that makes. */
function warmFormats(): void {
  new Intl.NumberFormat(undefined, { style: "unit", unit: "hour" }).format(1);
  new Intl.DateTimeFormat().formatToParts(0);
}

postMessage(await readLater(warmFormats));
