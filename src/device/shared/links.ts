/** Links come from other people, and "javascript:" would run with the app's own rights. */
export function requireWebAddress(url: string): string {
  const { protocol, href } = new URL(url);
  if (protocol !== "https:" && protocol !== "http:") throw new Error("Not a web address.");
  return href;
}

export function referralIn(url: string | undefined): string | undefined {
  return (url && new URL(url).searchParams.get("ref")) || undefined;
}
