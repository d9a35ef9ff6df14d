import { globalState } from "@/core/globalState";
import { useAppSelector } from "@/core/store";

/** An answered call goes on behind the screens. */
export function useIsCallMinimised(): boolean {
  return useAppSelector((state) => state.callBackButtonClicked) && globalState.answerdCall;
}
