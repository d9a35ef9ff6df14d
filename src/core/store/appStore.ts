import { applyMiddleware, legacy_createStore as createStore } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import { keepEmptyWhileConcealing } from "./concealment";
import { type AppStoreState, rootReducer } from "./reducers";

/** What screens redraw on. It lives for the run; a sign-out resets single slices. */
export const appStore = createStore(rootReducer, applyMiddleware(keepEmptyWhileConcealing));

export const useAppSelector = useSelector.withTypes<AppStoreState>();
export const useAppDispatch = useDispatch.withTypes<typeof appStore.dispatch>();
