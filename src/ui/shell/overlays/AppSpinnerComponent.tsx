import { useState } from "react";
import { EListners } from "@/core/channels";
import { Spinner, type SpinnerProps } from "@/ui/kit/layers/Spinner";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";

/** One shared flag: the last event wins, and only `false` hides it. */
export function AppSpinnerComponent() {
  const [spinner, setSpinner] = useState<SpinnerProps>({ visible: false });
  useLocalEvent(EListners.spinnerListner, (request) =>
    setSpinner((last) => {
      // Its words stay while it fades.
      if (request === false) return { ...last, visible: false };
      if (request === true) return { visible: true };
      return {
        visible: last.visible || request.show === true,
        textContent: request.text ?? (last.visible ? last.textContent : undefined),
        onCancel: request.onCancel,
      };
    }),
  );
  return <Spinner {...spinner} />;
}
