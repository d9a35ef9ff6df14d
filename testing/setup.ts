import { beginAfresh } from "./afresh";
import { fetchAsBrowsersDo } from "./network/browserFetch";

beginAfresh();
fetchAsBrowsersDo();

// Imported only now, as the test file's own modules will be. The device stands first of all: modules read preferences
// while they load, and work that the last test file has left behind may load one at any moment.
const [{ installDevice }, { createMemoryDevice }] = await Promise.all([
  import("@/device"),
  import("@/device/memory"),
]);
installDevice(createMemoryDevice());

const { english } = await import("@/assets/locales");
const { addEnglish } = await import("@/core/texts");
const { failOnFaults } = await import("./faults");
addEnglish(english);
failOnFaults();
