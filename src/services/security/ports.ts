import { createPorts } from "@/core/ports";

/** The lock that was opened last. */
export type UnlockSource =
  "pinComponent" | "passCodeSecurityComponent2" | "TouchIDSecurityComponentAndroid";

export interface SecurityPorts {
  /** The backup's keys are derived from the PIN. */
  backup?: { onPinChanged(): void };
  /** What an unlock tells the call engine. Without one, no call is ever held back. */
  calls?: {
    answerNativeCall(source: UnlockSource): void;
    /** Announces the call that came while the app was locked. */
    releaseIncomingCall(call: Record<string, unknown>): void;
    listenCallNativeEvents(): void;
    enableVideo(): void;
  };
}

export const [securityPorts, provideSecurityPorts] = createPorts<SecurityPorts>();
