import type { ComponentProps } from "react";
import { classNames } from "@/ui/kit/classNames";
import { Cover } from "@/ui/kit/layers/Cover";
import { CallHeaderComponent } from "./CallHeaderComponent";
import styles from "./CoverUnderCall.module.css";
import { useIsCallMinimised } from "./useIsCallMinimised";

/** Leaves the way back to a minimised call free. The screens' own bar is out of reach under a layer. */
export function CoverUnderCall({ className, children, ...cover }: ComponentProps<typeof Cover>) {
  const isCallMinimised = useIsCallMinimised();
  return (
    <Cover {...cover} className={classNames(isCallMinimised && styles.lower, className)}>
      {isCallMinimised && (
        <div className={styles.bar}>
          <CallHeaderComponent />
        </div>
      )}
      {children}
    </Cover>
  );
}
