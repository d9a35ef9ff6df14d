/** A second, bare socket beside the app's own. It only tells how long a way is. */
export const CONNECTION_TEST_PATH = "/connection-test";
export const CONNECTION_TEST_PING = "connection-test-ping";
