import { createPorts } from "@/core/ports";

export interface SecurityPorts {
  /** What an unlock tells the call engine. Without one, no call is ever held back. */
  calls?: {
    answerNativeCall(source: "pinComponent"): void;
    /** Announces the call that came while the app was locked. */
    releaseIncomingCall(call: Record<string, unknown>): void;
    listenCallNativeEvents(): void;
    enableVideo(): void;
  };
}

export const [securityPorts, provideSecurityPorts] = createPorts<SecurityPorts>();
