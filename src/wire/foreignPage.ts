/**
 * Whether somebody else has answered in the server's place, such as the sign-in page of a hotel's network, which
 * comes for every address and with status 200. Our own server sends pages to the browser alone.
 */
export function isForeignPage({ headers }: { headers: Headers }): boolean {
  return /^text\/html/i.test(headers.get("Content-Type") ?? "");
}
