import { beginAfresh } from "./afresh";

beginAfresh();

// Imported only now, as the test file's own modules will be.
const { english } = await import("@/assets/locales");
const { addEnglish } = await import("@/core/texts");
const { installDevice } = await import("@/device");
const { createMemoryDevice } = await import("@/device/memory");
const { failOnFaults } = await import("./faults");

// Modules read preferences while they load, so the device stands before any test file is imported.
installDevice(createMemoryDevice());
addEnglish(english);
failOnFaults();
