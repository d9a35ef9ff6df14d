/** Nothing in the app opens it yet. */
export async function inviteToThemes(): Promise<void> {
  const { emitModalData } = await import("@/core/modals");
  emitModalData("ThemePopup", true, { callBack: () => emitModalData("ThemePopup", false) });
}
