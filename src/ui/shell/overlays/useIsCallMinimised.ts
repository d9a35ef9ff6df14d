import { useIsInCall } from "@/core/state/calls";
import { useAppSelector } from "@/core/store";

/** An answered call goes on behind the screens. */
export function useIsCallMinimised(): boolean {
  const isInCall = useIsInCall();
  return useAppSelector((state) => state.callBackButtonClicked) && isInCall;
}
