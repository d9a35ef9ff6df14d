/** Opens the invitation to choose a theme, which nothing in the app opens yet. */
export async function inviteToThemes(): Promise<void> {
  const { emitModalData } = await import("@/core/modals");
  emitModalData("ThemePopup", true, { callBack: () => emitModalData("ThemePopup", false) });
}
