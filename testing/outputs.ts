/** Starts noting what the rooms ask the screens to show. In a phone's `load`, it is that phone's. */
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
    /** Presses that button of the topmost alert. */
    press(text: string): void {
      const alert = alertRequests.get().at(-1);
      const button = alert?.buttons.find((candidate) => candidate.text === text);
      if (!alert || !button) throw new Error(`No alert offers "${text}"`);
      answerAlert(alert, button);
    },
  };
}

/** For the phone that is being loaded. In Node there is neither splash nor banner. */
export async function wireWithoutScreen(): Promise<void> {
  const { provideServicePorts } = await import("@/services/ports");
  provideServicePorts({ hideBanner() {}, showSplash() {}, hideSplash() {} });
}
