import { useRef, useState } from "react";
import { alertService } from "@/core/alerts";
import { corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import type { Typed } from "@/core/typed";
import { provePin } from "@/services/lock/lock";
import { PinPanel, type PinPanelHandle } from "../lock/PinPanel";
import { PinScreen } from "../lock/PinScreen";
import { LoginHeader } from "../login/LoginHeader";
import { PinPrompt } from "../login/pages/PinPrompt";

interface ProvePinProps {
  onBack?: () => void;
  onProven?: () => void;
}

/** Asks whoever holds the open app for its PIN. */
export function ProvePin({ onBack, onProven }: ProvePinProps) {
  const [user] = useState(() => ({ ...corvelService.get() }));
  const panel = useRef<PinPanelHandle>(null);

  async function submit(pin: Typed): Promise<void> {
    const proof = await provePin(pin);
    // Also after the right one: the step that needed it may fail, and ask for it once more.
    panel.current?._clearPin();
    if (proof.isRight) onProven?.();
    else if (proof.reason) alertService.show(proof.reason);
  }

  return (
    <PinScreen>
      {onBack && <LoginHeader isFloating onBack={onBack} />}
      <PinPanel ref={panel} hideDontAsk hideForgotPin pinCallback={submit}>
        <PinPrompt user={user} pinLength={globalState.digitPin} />
      </PinPanel>
    </PinScreen>
  );
}
