const AT_REST = {
  contactsDone: false,
  conversationsDone: false,
  isExpectingSyncLoading: false,
  _contactsFiredEarly: false,
  _convsFiredEarly: false,
  skipScreen: false,
};

/** How far the first sync after a sign-in is. A step that ends before `expect` isn't lost. */
export const syncLoadingState = {
  ...AT_REST,

  /** The sync screen is about to open. */
  expect(): void {
    Object.assign(syncLoadingState, AT_REST, {
      isExpectingSyncLoading: true,
      contactsDone: syncLoadingState._contactsFiredEarly,
      conversationsDone: syncLoadingState._convsFiredEarly,
    });
  },
  reset(): void {
    Object.assign(syncLoadingState, AT_REST);
  },
  setSkipScreen(): void {
    syncLoadingState.skipScreen = true;
  },
  setContactsDone(): void {
    if (syncLoadingState.isExpectingSyncLoading) syncLoadingState.contactsDone = true;
    else syncLoadingState._contactsFiredEarly = true;
  },
  setConversationsDone(): void {
    if (syncLoadingState.isExpectingSyncLoading) syncLoadingState.conversationsDone = true;
    else syncLoadingState._convsFiredEarly = true;
  },
};
