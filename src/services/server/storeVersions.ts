/*
 * Finds out which version of the app a store currently lists. Android's is cut out of the store
 * page's HTML, while the iOS one comes from a JSON lookup by app id. Both go through freshText and
 * throw when no version can be had.
 */
import { fetchWhole } from "@/core/server/fetchWhole";
import { listFrom, recordFrom } from "@/wire/json";
import { addresses } from "../links/addresses";

const DEADLINE_MS = 15_000;
const DETAILS_PAGE = /^https?:\/\/[^/]+\/store\/apps\/details\?id=[A-Za-z\d.]+/;
const LISTED_VERSION =
  /<span class="htlgb"><div class="IQ1z0d"><span class="htlgb">(\d+(?:\.\d+){0,2})<\/span>/;

async function freshText(address: string): Promise<string> {
  // The address must already have a query, since the time is appended with "&". It makes each
  // address new to caches.
  const { body } = await fetchWhole(`${address}&timeStamp=${Date.now()}`, DEADLINE_MS, {
    headers: { "cache-control": "no-cache" },
  });
  return body.text();
}

export async function getAndroidVersion(storeUrl: string): Promise<string> {
  if (!DETAILS_PAGE.test(storeUrl)) throw new Error("androidStoreURL is invalid.");
  const version = LISTED_VERSION.exec(await freshText(storeUrl))?.[1];
  if (!version) throw new Error("can't get android app version.");
  return version;
}

export async function getIOSStoreVersion(storeUrl: string): Promise<string> {
  // The greedy start picks the last "id" that digits follow, so ".../id123?l=en" gives "123".
  const id = /.+id(\d+)/.exec(storeUrl)?.[1];
  if (!id) throw new Error("iosStoreURL is invalid.");
  if (!addresses.storeLookup) throw new Error("This build names no store to ask.");
  const { results } = recordFrom(await freshText(`${addresses.storeLookup}?id=${id}`));
  const { version } = recordFrom(listFrom(results)[0]);
  if (typeof version !== "string") throw new Error(`appID(${id}) is not released.`);
  return version;
}
