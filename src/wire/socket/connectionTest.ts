/** A second, bare socket beside the app's own. It only measures how long a message takes. */
export const CONNECTION_TEST_PATH = "/connection-test";
export const CONNECTION_TEST_PING = "connection-test-ping";
