/*
 * Measures for ninety seconds how long two servers take to answer, and shows the latest figure for
 * each. usePings starts one test per entry of SERVERS and files the results by role. When the time
 * is up it ends the tests and marks as failed whichever server never answered. The component only
 * turns these results into words and a colour.
 */
import { useEffect, useState } from "react";
import { showMessage } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { startPings } from "@/transport/connectionTest";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { SettingPage } from "../page/SettingPage";
import styles from "./diagnostics.module.css";

const TEST_LASTS_MS = 90_000;
/**
 * Still good at 300; 301 is shown as bad.
 */
const SLOW_MS = 300;

/**
 * The role serves twice, as the key into globalState.apiUrls and as the key into the results. `as
 * const` keeps the roles literal, so that Role can be derived from them.
 */
const SERVERS = [
  { role: "socket", text: "PING_MESSAGES_SERVER" },
  { role: "callingServer", text: "PING_CALLING_SERVER" },
] as const;
type Role = (typeof SERVERS)[number]["role"];

/** Milliseconds, once there was an answer. */
type Result = number | "waiting" | "failed";

function usePings(): Record<Role, Result> {
  const [results, setResults] = useState<Record<Role, Result>>({
    socket: "waiting",
    callingServer: "waiting",
  });
  useEffect(() => {
    // Each answer is merged into the results known at that moment, so the two servers don't
    // overwrite each other. An answer after 12.6 ms is kept as 13.
    const tests = SERVERS.map(({ role }) =>
      startPings(globalState.apiUrls[role], (ms) =>
        setResults((known) => ({ ...known, [role]: Math.round(ms) })),
      ),
    );
    // Starting a ping yields its ending function only later, through a promise. Waiting for that
    // promise also ends a test that was still starting when stop was called.
    const stop = () => {
      for (const test of tests)
        inBackground(
          "Ending a ping",
          test.then((end) => end()),
        );
    };
    const end = setTimeout(() => {
      stop();
      // Only "waiting" turns into "failed"; a server that has answered keeps its last figure.
      setResults(({ socket, callingServer }) => ({
        socket: socket === "waiting" ? "failed" : socket,
        callingServer: callingServer === "waiting" ? "failed" : callingServer,
      }));
      showMessage(translateText("PING_ENDED"), "success");
    }, TEST_LASTS_MS);
    // Leaving early cancels the timer, so no closing message appears on another page. Leaving
    // after the ninety seconds calls stop a second time, and with it each ending function.
    return () => {
      clearTimeout(end);
      stop();
    };
  }, []);
  return results;
}

function inWords(result: Result): string {
  if (result === "waiting") return translateText("PING_CONNECTING");
  return result === "failed" ? translateText("PING_FAILED") : `${result} ms`;
}

/** How long the way to the servers is. Seven taps on the version open it. */
export function PingServer() {
  const results = usePings();
  return (
    <SettingPage title="PING">
      <Block>
        {SERVERS.map(({ role, text }) => {
          const result = results[role];
          // "waiting" doesn't count as bad, so a server isn't shown in the bad style before it has
          // had its chance.
          const isBad = result === "failed" || (typeof result === "number" && result > SLOW_MS);
          return (
            <SettingListItem
              key={role}
              text={translateText(text)}
              value={<span className={isBad ? styles.bad : styles.good}>{inWords(result)}</span>}
              DontShowArrow
            />
          );
        })}
      </Block>
    </SettingPage>
  );
}
