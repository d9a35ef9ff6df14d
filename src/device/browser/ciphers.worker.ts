/** Decrypts a backlog's texts, so that the page stays responsive. */
import { createCiphers } from "../shared/ciphers";
import type { Lot } from "./ciphers";

const { decryptTexts } = createCiphers();

addEventListener("message", async ({ data, ports: [reply] }: MessageEvent<Lot>) =>
  reply?.postMessage(await decryptTexts(data.key, data.sealed)),
);
postMessage("started");
