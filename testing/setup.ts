import { english } from "@/assets/locales";
import { addEnglish } from "@/core/texts";
import { installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { failOnFaults } from "./faults";

// Modules read preferences while they load, so the device stands before any test file is imported.
installDevice(createMemoryDevice());
addEnglish(english);
failOnFaults();
