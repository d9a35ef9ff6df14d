import { applyMiddleware, legacy_createStore as createStore } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import { onConcealingBegun } from "../appLock";
import { EMPTY_ACCOUNT_CONTENT, keepEmptyWhileConcealing } from "./concealment";
import { type AppStoreState, rootReducer } from "./reducers";

/** The state on which screens redraw. It lives for the run; a sign-out resets single slices. */
export const appStore = createStore(rootReducer, applyMiddleware(keepEmptyWhileConcealing));
onConcealingBegun(() => {
  for (const action of EMPTY_ACCOUNT_CONTENT) appStore.dispatch(action);
});

export const useAppSelector = useSelector.withTypes<AppStoreState>();
export const useAppDispatch = useDispatch.withTypes<typeof appStore.dispatch>();
