export * from "./actions";
export * from "./appStore";
export type { AppStoreState } from "./reducers";
export { syncLoadingState } from "./syncLoadingState";
export * from "./types";
