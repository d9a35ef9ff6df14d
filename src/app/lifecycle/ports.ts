import { createPorts } from "@/core/ports";

/** What starting and returning set going in engines that the app is right without. */
interface LifecyclePorts {
  calls?: {
    initCallDurationWatch(): void;
    listenCallNativeEvents(): void;
    acceptedV2(from: string, isAudioCall: boolean): void;
  };
  backup?: {
    /** Takes up an unfinished restore or change of destination, and backs up if that is due. */
    catchUp(trigger: "app-start" | "app-active"): Promise<void>;
    isAwaitingVemmoRestore(): boolean;
    restoreFromVemmoFolder(folder: string): Promise<unknown>;
  };
}

export const [lifecyclePorts, provideLifecyclePorts] = createPorts<LifecyclePorts>();
