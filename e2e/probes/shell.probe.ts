// Imported on demand: the app's floors need the device, which the app installs.

/** Registers an account with a PIN, as the sign-up would. The next start finds it. */
export async function signUp(userName: string): Promise<string> {
  const { loadLowerFloors, register } = await import("@testing/phones/registration");
  const { device } = await import("@/device");
  const { pinFields } = await import("@/services/security/ownPin");
  const { getNewUpdateFetchDetails } = await import("@/services/server/updates");
  const { setDontAskChoice } = await import("@/services/security/dontAsk");
  const phone = { ...(await loadLowerFloors()), device };
  const { userNumber, pin } = await register(phone, { userName });
  await phone.corvelService.set({ ...(await pinFields([...pin])), isLoggedIn: true });
  await phone.dbService.addRemeberAccount(phone.corvelService.get());
  await getNewUpdateFetchDetails(`${userNumber}_${phone.globalState.forceFecthString}`);
  setDontAskChoice(false);
  await device.settings.flush();
  return userNumber;
}

export async function account() {
  const { corvelService } = await import("@/core/corvel");
  const { globalState } = await import("@/core/globalState");
  return { userName: corvelService.get().userName, isOnline: !globalState.isSocketNotConnected };
}

/** How often a screen fails to load. */
const FAILURES = { plain: 0, late: 1, gone: Number.POSITIVE_INFINITY };

/** Opens a screen that every build has, whatever stands on its route. */
export async function openScreen(kind: keyof typeof FAILURES): Promise<void> {
  const { navigationEmit } = await import("@/core/navigation");
  const { routes } = await import("@/app/views/routes");
  const { startView } = await import("@/ui/shell/views/lazyView");
  let failures = FAILURES[kind];
  const view = startView(async () => {
    if (failures-- > 0) throw new Error("Nothing came");
    for (let frame = 0; frame < 5; frame++) await nextFrame();
    return () => null;
  });
  routes.Ping = { concealing: "refused", view };
  navigationEmit({ type: "push", routeName: "Ping" });
}

/** Opens a screen whose view comes so many frames later, and tells what is there as that slides in. */
export async function firstSeenOf(frames: number): Promise<"the view" | "the way back"> {
  const { navigationEmit } = await import("@/core/navigation");
  const { routes } = await import("@/app/views/routes");
  const { startView } = await import("@/ui/shell/views/lazyView");
  const view = startView(async () => {
    for (let frame = 0; frame < frames; frame++) await nextFrame();
    return () => null;
  });
  routes.Ping = { concealing: "refused", view };
  navigationEmit({ type: "push", routeName: "Ping" });
  const screen = () => document.querySelector('[data-route="Ping"]');
  do await nextFrame();
  while (!screen()?.checkVisibility({ opacityProperty: true }));
  return screen()?.querySelector("header") ? "the way back" : "the view";
}

/** Whether a screen that didn't load stays in sight while it is tried again. */
export async function staysWhileTriedAgain(): Promise<boolean> {
  const screen = document.querySelector('[data-route="Ping"]');
  screen?.querySelector<HTMLElement>('[data-testid="screenFailed"] button:last-of-type')?.click();
  await nextFrame();
  await nextFrame();
  return screen?.checkVisibility({ opacityProperty: true }) ?? false;
}

/** How much is seen of a wait's ground at the moment when the wait ends, having lasted for so long. */
export async function groundAfter(ms: number): Promise<number> {
  const { showMainSpinner } = await import("@/services/device/spinner");
  const find = (id: string) => document.querySelector(`[data-testid="${id}"]`);
  showMainSpinner(true);
  while (!find("spinner")) await nextFrame();
  const layer = find("spinner") ?? document.body;
  for (const motion of layer.getAnimations({ subtree: true })) {
    motion.pause();
    motion.currentTime = ms;
  }
  const ending = new Promise((resolve) =>
    new MutationObserver(resolve).observe(layer, { attributeFilter: ["data-closing"] }),
  );
  showMainSpinner(false);
  await ending;
  const { opacity } = getComputedStyle(find("scrim") ?? document.body);
  while (find("spinner")) await nextFrame();
  return Number(opacity);
}

export async function openSheet(): Promise<void> {
  const { emitModalData } = await import("@/core/modals");
  emitModalData("OfflineLockInfoMdoal", true);
}

/** The second showing begins before the first has left the screen. */
export async function showOptionsAnew(): Promise<void> {
  const { emitModalData } = await import("@/core/modals");
  emitModalData("AddFriendOptions", false);
  emitModalData("AddFriendOptions", true, { callBack() {} });
}

export async function showBanner(conversationId = ""): Promise<boolean> {
  const banners = await import("@/ui/shell/banner/banners");
  const { friendProfileFrom } = await import("@/wire/records/friend");
  const { messageFrom } = await import("@/wire/records/message");
  return banners.showBanner({
    sender: friendProfileFrom({ userNumber: "482905317", userName: "Theo Brandt" }),
    message: messageFrom({
      type: "text",
      messageType: "normal",
      content: "The secret",
      created: "1",
      conversationId,
    }),
    image: "",
    durationMs: 60_000,
    animationMs: 500,
  });
}

const banner = () => document.querySelector('[data-testid="messageBanner"]');
const nextFrame = () => new Promise(requestAnimationFrame);

/** What a press at the screen's top meets. */
export function pressedAtTop(): "screen" | "banner" | "neither" {
  const screen = document.querySelector('[data-position="front"]');
  const { x, y, width } = screen?.getBoundingClientRect() ?? new DOMRect();
  const pressed = document.elementFromPoint(x + width / 2, y + 30);
  if (screen?.contains(pressed)) return "screen";
  return banner()?.contains(pressed) ? "banner" : "neither";
}

/**
 * What a press meets that comes at once with each banner: the first of a chat, the next one of the same
 * chat, and one of another.
 */
export async function pressedWithBanners(): Promise<string[]> {
  const { hideBanner } = await import("@/ui/shell/banner/banners");
  async function pressedWithNext(chat: string, isFirst = true): Promise<string> {
    const last = banner();
    void showBanner(chat);
    while (!banner() || banner() === last) await nextFrame();
    // As if it had slid in already. The next one of a chat is in the last one's place at once.
    for (const motion of (isFirst && banner()?.parentElement?.getAnimations()) || []) {
      if (!(motion instanceof CSSAnimation) || motion.animationName !== "unnoticed")
        motion.finish();
    }
    return pressedAtTop();
  }
  const pressed = [await pressedWithNext("one")];
  while (pressedAtTop() !== "banner") await nextFrame();
  pressed.push(await pressedWithNext("one", false), await pressedWithNext("other"));
  hideBanner();
  return pressed;
}

/**
 * Whether a press at the screen's top reaches it: before a banner comes, and once it has gone. At last,
 * whether that one was still drawn as it went.
 */
export async function isReachedAroundBanner(): Promise<boolean[]> {
  const { hideBanner } = await import("@/ui/shell/banner/banners");
  const isReached = () => pressedAtTop() === "screen";
  const before = isReached();
  const gone = showBanner();
  while (!banner()) await nextFrame();
  // On a slow machine, the next frame may be drawn only after the cover has gone.
  let wasCovered = false;
  let slidOut = false;
  const observer = new MutationObserver(() => {
    const isLeaving = banner()?.matches("[inert]") ?? false;
    slidOut ||= isLeaving;
    wasCovered ||= (isLeaving || !banner()) && !isReached();
  });
  observer.observe(document.body, { childList: true, subtree: true });
  hideBanner();
  await gone;
  while (banner()) await nextFrame();
  observer.disconnect();
  return [before, !wasCovered, slidOut];
}
