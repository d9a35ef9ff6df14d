import { useRef } from "react";
import { useBeforeRemove } from "./place";

/** Tells, after a wait, whether the page is still there to be left or filled. */
export function useStillHere(): () => boolean {
  const isHere = useRef(true);
  useBeforeRemove(() => {
    isHere.current = false;
  });
  return () => isHere.current;
}
