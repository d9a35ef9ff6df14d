export * from "./accounts";
export * from "./calls";
export * from "./groups";
export * from "./messages";
export * from "./socket";
