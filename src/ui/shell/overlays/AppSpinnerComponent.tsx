import { useState } from "react";
import { EListners } from "@/core/channels";
import { Spinner, type SpinnerProps } from "@/ui/kit/layers/Spinner";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";

/** One shared flag: the last event wins, and only `false` hides it. */
export function AppSpinnerComponent() {
  const [spinner, setSpinner] = useState<SpinnerProps>({ visible: false });
  useLocalEvent(EListners.spinnerListner, (request) =>
    setSpinner(({ visible, textContent }) =>
      typeof request === "boolean"
        ? { visible: request }
        : {
            visible: visible || request.show === true,
            textContent: request.text ?? textContent,
            onCancel: request.onCancel,
          },
    ),
  );
  return <Spinner {...spinner} />;
}
