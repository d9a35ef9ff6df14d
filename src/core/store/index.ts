export * from "./actions";
export * from "./appStore";
export { sayNews, sayUntilClosed, takeBackNews } from "./news";
export type { AppStoreState } from "./reducers";
export { syncLoadingState } from "./syncLoadingState";
export * from "./types";
