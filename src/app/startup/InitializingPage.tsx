import { useEffect, useState } from "react";
import { Logo } from "@/ui/kit/marks/Brand";
import { isSplashShown } from "../boot/splash";
import styles from "./InitializingPage.module.css";
import { initConstructor } from "./initConstructor";

/** The picture of the page's splash, under or in place of which every start and every sign-out decides where to go. */
export function InitializingPage() {
  const [failure, setFailure] = useState<unknown>();
  const [isCovered] = useState(isSplashShown);
  useEffect(() => {
    initConstructor().catch(setFailure);
  }, []);
  // Without a route the splash would stay for good; the boundary above offers another try.
  if (failure) throw failure;
  return (
    <div className={styles.splash} data-theme="dark">
      {!isCovered && <Logo size={88} />}
    </div>
  );
}
