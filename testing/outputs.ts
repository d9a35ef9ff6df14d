import type { AlertRequest } from "@/core/alerts";

/** Starts noting what the rooms ask the screens to show. Called in a phone's `load`, it notes for that phone. */
export async function watchOutputs() {
  const { alertRequests, answerAlert, toastRequest } = await import("@/core/alerts");
  const { EListners } = await import("@/core/channels");
  const { subscribeTo } = await import("@/core/events");

  function heardOn<Payload>(name: Parameters<typeof subscribeTo<Payload>>[0]): Payload[] {
    const heard: Payload[] = [];
    subscribeTo(name, (payload) => void heard.push(payload));
    return heard;
  }

  return {
    heardOn,
    moves: heardOn(EListners.navigationListner),
    modals: heardOn(EListners.modalUpdates),
    alerts: () => alertRequests.get().map(({ message }) => message),
    toast: () => toastRequest.get()?.title,
    /**
     * Presses the button of the topmost alert that has it: the notice of an earlier failure comes
     * late, and may lie over a question.
     */
    press(text: string): void {
      const buttonOf = ({ buttons }: AlertRequest) =>
        buttons.find((button) => button.text === text);
      const alert = alertRequests.get().findLast(buttonOf);
      if (!alert) throw new Error(`No alert offers "${text}"`);
      answerAlert(alert, buttonOf(alert));
    },
  };
}

/** For the phone that is being loaded. In Node there is neither splash nor banner. */
export async function wireWithoutScreen(): Promise<void> {
  const { provideServicePorts } = await import("@/services/ports");
  provideServicePorts({
    ...{ hideBanner() {}, showSplash() {}, hideSplash() {} },
    hasLayersUnderLock: () => false,
    isSureToLeave: async () => true,
  });
}
