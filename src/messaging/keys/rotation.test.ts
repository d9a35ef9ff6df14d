/** Two friends agree on one secret, whichever of them changes his key, and whatever comes between. */
import { type HeldAnswer, holdAnswer } from "@testing/phones/answers";
import { eventually } from "@testing/phones/chatting";
import { befriend, type Messenger, openMessenger, openServer } from "@testing/phones/messenger";
import { expect, test, vi } from "vitest";

/**
 * Imported inside the function, so these modules are asked for when it runs and not when the test
 * file loads.
 */
const load = async () => ({
  ...(await import("@/core/corvel")),
  ...(await import("@/db")),
  ...(await import("./rotation")),
});
type Phone = Messenger<Awaited<ReturnType<typeof load>>>;

async function openTwo(): Promise<[Phone, Phone]> {
  const server = await openServer();
  const ada = await openMessenger(server, "Ada", { load });
  return [ada, await openMessenger(server, "Ben", { load })];
}

const friendOn = (phone: Phone, friend: Phone) =>
  phone.dbService.getFriendByNumber(friend.userNumber);

/**
 * The expected secret is computed from the keys that both phones hold now, so two friends who
 * still agree on an outdated secret fail too.
 */
async function expectOneSecret(ada: Phone, ben: Phone): Promise<void> {
  const secret = () =>
    ada.cryptoService.getSharedSecretKey({
      myPrivateKey: ada.corvelService.get().privateKey,
      otherUserPublicKey: ben.corvelService.get().publicKey,
    });
  // Reads both records and the keys afresh on each call, because the phones may still be storing a
  // change when the check begins.
  const isRight = async () => {
    const known = [await friendOn(ada, ben), await friendOn(ben, ada)];
    const right = await secret();
    return known.map((friend) => friend?.secretKey === right);
  };
  await eventually(isRight).toEqual([true, true]);
}

/** Holds back the next secret that the phone agrees from its present key, or from the one after that. */
function holdAgreement(
  { cryptoService, corvelService }: Phone,
  whose: "present" | "next",
): Pick<HeldAnswer, "isGiven" | "letThrough"> {
  // Read before any change starts: "present" and "next" are told apart by this value, so call this
  // ahead of the rotation.
  const { privateKey } = corvelService.get();
  // Taken before the spy replaces it, or the mock would call itself.
  const { getSharedSecretKey } = cryptoService;
  const agreeing = vi.spyOn(cryptoService, "getSharedSecretKey");
  let letThrough = () => {};
  const held = new Promise<void>((resolve) => {
    letThrough = resolve;
  });
  const isGiven = new Promise<void>((resolve) => {
    agreeing.mockImplementation(async (keys) => {
      const secret = await getSharedSecretKey(keys);
      // With "next", a call with the old key compares true to false and passes through; one with a
      // new key compares false to false and is held.
      if ((keys.myPrivateKey === privateKey) === (whose === "present")) {
        // The real function returns before the wait, so only one agreement is held and later ones
        // go on meanwhile.
        agreeing.mockImplementation(getSharedSecretKey);
        resolve();
        await held;
      }
      return secret;
    });
  });
  return { isGiven, letThrough };
}

test("a friend's new key comes while the own new one is agreed with him", async () => {
  const [ada, ben] = await openTwo();
  await befriend(ada, ben);
  const news = holdAnswer(ada, "GET UserFriend/getuserreferral");
  await ben.initKeyChangeProcessV2();
  await news.isGiven;
  // Ada's secret is computed here from Ben's old public key and held. His new key is stored before
  // it is let through, so the late result must not win.
  const agreement = holdAgreement(ada, "next");
  const changing = ada.initKeyChangeProcessV2();
  await agreement.isGiven;
  news.letThrough();
  const { publicKey } = ben.corvelService.get();
  await eventually(() => friendOn(ada, ben)).toMatchObject({ publicKey });
  agreement.letThrough();
  await changing;
  await expectOneSecret(ada, ben);
});

test("the own key changes while somebody new is stored", async () => {
  const [ada, ben] = await openTwo();
  // This secret comes from the key that Ada is about to replace, and is let through only after her
  // rotation has ended.
  const agreement = holdAgreement(ada, "present");
  const storing = ada.getChangedFriend(ben.userNumber);
  await agreement.isGiven;
  await ada.initKeyChangeProcessV2();
  agreement.letThrough();
  await storing;
  await ben.getChangedFriend(ada.userNumber);
  await expectOneSecret(ada, ben);
});

test("the answer to a change is lost", async () => {
  const [ada, ben] = await openTwo();
  await befriend(ada, ben);
  const { publicKey } = ada.corvelService.get();
  const answer = holdAnswer(ada, "PUT users");
  const changing = ada.initKeyChangeProcessV2();
  await answer.isGiven;
  answer.lose();
  await changing;
  // Without this, a rotation that gave up and kept the old pair would pass as well.
  expect(ada.corvelService.get().publicKey).not.toBe(publicKey);
  await expectOneSecret(ada, ben);
});

test.each<[string, (phone: Phone) => Pick<HeldAnswer, "isGiven">]>([
  ["the server has answered", (phone) => holdAnswer(phone, "PUT users")],
  ["each friend has another secret", (phone) => holdAgreement(phone, "next")],
])("the app is killed before %s", async (_, hold) => {
  const [ada, ben] = await openTwo();
  await befriend(ada, ben);
  const { publicKey } = ada.corvelService.get();
  const step = hold(ada);
  // Not awaited, since the held step never gets through; a rejection caused by the restart must
  // not fail the test.
  ada.initKeyChangeProcessV2().catch(() => {});
  await step.isGiven;
  const restarted = await ada.restart();
  // Nothing here starts the rotation again, so the restarted phone has to finish it by itself.
  await eventually(() => restarted.corvelService.get().publicKey).not.toBe(publicKey);
  await expectOneSecret(restarted, ben);
});
