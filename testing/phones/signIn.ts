import type { Settings } from "@server/settings";
import { onTestFinished, vi } from "vitest";
import type { TestServer } from "../network/server";
import { watchOutputs } from "../outputs";
import type { Account } from "./accounts";
import { load as loadChatting } from "./chatting";
import { type Messenger, openMessenger, openServer } from "./messenger";

async function load() {
  const { SignIn } = await import("@/account/login/flow/SignIn");
  const { authenticateUser } = await import("@/account/quickLogin/authenticateUser");
  const { checkPin } = await import("@/account/verifyPin/checkPin");
  const { finishAskedDeletions } = await import("@/account/verifyPin/deleteAccount");
  const { finishOwedRemovals } = await import("@/services/session/owedRemovals");
  const { signOut } = await import("@/account/dialogs/signOut");
  const { signoutProcess } = await import("@/services/session/signOut");
  const { removeAccount } = await import("@/services/session/removeAccount");
  const { eraseBeforeShowing, erasuresEnded, executeSelfDestructProcedure } = await import(
    "@/services/retention/selfDestruct"
  );
  const { handlePinCallback } = await import("@/services/lock/entries");
  const { syncLoadingState } = await import("@/core/store");
  const { dbStorage } = await import("@/db");
  const accountCheck = await import("@/account/login/flow/accountCheck");
  const outputs = await watchOutputs();
  return {
    ...(await loadChatting()),
    ...(await import("@/core/appLock")),
    ...(await import("@/core/prefs")),
    ...(await import("@/account/lock/waysOut")),
    ...(await import("@/account/login/askToRetry")),
    ...(await import("@/account/overlays/passwordLock")),
    ...(await import("@/devicelink/receive")),
    ...outputs,
    ...accountCheck,
    SignIn,
    authenticateUser,
    checkPin,
    finishAskedDeletions,
    finishOwedRemovals,
    signOut,
    signoutProcess,
    removeAccount,
    eraseBeforeShowing,
    erasuresEnded,
    executeSelfDestructProcedure,
    handlePinCallback,
    syncLoadingState,
    dbStorage,
    lastMove: () => outputs.moves.at(-1),
  };
}

export type SignInPhone = Messenger<Awaited<ReturnType<typeof load>>>;

export function openAccountPhone(server: TestServer, name: string, pin?: string) {
  return openMessenger(server, name, { load, pin });
}

/** A phone that knows nothing of the test's accounts. Its own `userNumber` is somebody else's. */
export async function openOtherPhone(server: TestServer): Promise<SignInPhone> {
  const phone = await openMessenger(server, "Guest", { load, connect: false });
  await phone.signOut(false);
  return phone;
}

/** A server, and Ada signed in on her phone. */
export async function adaSignedIn(pin?: string, settings?: Partial<Settings>) {
  const server = await openServer(settings);
  const ada = await openAccountPhone(server, "Ada", pin);
  // What the sign-up screens add to a registration.
  await ada.dbService.addRemeberAccount(ada.corvelService.get());
  return { server, ada };
}

/** Signs in by PIN, and takes the account over if another device holds it. */
export async function signInOn(
  phone: Pick<SignInPhone, "SignIn">,
  { userNumber, pin }: Pick<Account, "userNumber" | "pin">,
  isDeleteData = false,
) {
  const signIn = new phone.SignIn(userNumber);
  const outcome = await signIn.onLoginPin(pin);
  if (outcome.kind !== "deviceChange") return outcome;
  return signIn.confirmDeviceChange({ ...outcome.other, isDeleteData });
}

/** Breaks the connection for one kind of request, on its way there or back. Returns what mends it. */
export function dropRequests(request: string, way: "there" | "back" = "there"): () => void {
  const [method, path] = request.split(" ");
  const send = globalThis.fetch;
  const spy = vi.spyOn(globalThis, "fetch").mockImplementation(async (url, init) => {
    if (init?.method !== method || !String(url).endsWith(`/${path}`)) return send(url, init);
    const answer = way === "back" ? await send(url, init) : undefined;
    // A refused token says that the request hasn't been dealt with. The app repeats it with a new one.
    if (answer?.status === 401) return answer;
    throw new TypeError("fetch failed");
  });
  const mend = () => spy.mockRestore();
  onTestFinished(mend);
  return mend;
}

/** A hotel's network answers each request with the page on which its guests sign in. */
export function answerAsHotel(): void {
  const page = async () => new Response("<html>Welcome, dear guest</html>");
  const spy = vi.spyOn(globalThis, "fetch").mockImplementation(page);
  onTestFinished(() => spy.mockRestore());
}
