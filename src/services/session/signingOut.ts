let underWay = 0;

export function isSigningOut(): boolean {
  return underWay > 0;
}

/** Returns what ends it. */
export function beginSignOut(): () => void {
  underWay++;
  return () => void underWay--;
}
