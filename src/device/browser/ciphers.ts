import { createCiphers } from "../shared/ciphers";
import type { Ciphers } from "../types";

export interface Lot {
  key: string;
  sealed: readonly string[];
}

type Texts = Awaited<ReturnType<Ciphers["decryptTexts"]>>;

/** Web Crypto works beside the page, but comes back to it for every text. */
const WORTH_A_WORKER = 20;

function openIn(worker: Worker, lot: Lot): Promise<Texts> {
  const { port1: answer, port2: reply } = new MessageChannel();
  return new Promise((resolve) => {
    answer.onmessage = ({ data }: MessageEvent<Texts>) => {
      answer.close();
      resolve(data);
    };
    worker.postMessage(lot, [reply]);
  });
}

export function createBrowserCiphers(): Ciphers {
  const onPage = createCiphers();
  let worker: Worker | undefined;
  let isReady = false;

  function start(): Worker {
    const started = new Worker(new URL("./ciphers.worker.ts", import.meta.url), { type: "module" });
    started.onmessage = () => {
      isReady = true;
    };
    return started;
  }

  return {
    ...onPage,
    decryptTexts(key, sealed) {
      if (sealed.length < WORTH_A_WORKER) return onPage.decryptTexts(key, sealed);
      worker ??= start();
      // Its script may be long in coming over a bad line, and no message waits for that.
      return isReady ? openIn(worker, { key, sealed }) : onPage.decryptTexts(key, sealed);
    },
  };
}
