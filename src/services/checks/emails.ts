/** Word characters in runs, with single dots and hyphens between them, and a last part of two or more. */
const EMAIL = /^\w+([.-]\w+)*@\w+([.-]\w+)*\.\w\w+$/;

export function isEmailAddress(text: string): boolean {
  return EMAIL.test(text);
}
