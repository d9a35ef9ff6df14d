import { failOnFaults } from "@testing/faults";

// The server runs in the test's own process.
failOnFaults();
