import { failOnFaults } from "@testing/faults";
import { beforeAll } from "vitest";
import { whenMade } from "./kept";

// The server runs in the test's own process.
failOnFaults();
// Not before the test's modules are loaded, which takes as long.
beforeAll(whenMade, 600_000);
