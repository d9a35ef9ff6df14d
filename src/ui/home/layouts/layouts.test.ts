/*
 * Checks what a server's layout can and can't do, from its bindings, theme, tree and style to its
 * actions and reports. The tables feed damaged or hostile values to the pure functions and compare
 * the results. The action tests watch navigation, opened links, socket events and toasts instead.
 * The last one sends real requests to a local test server and records them through a wrapped
 * `fetch`.
 */
import { watchOutputs } from "@testing/outputs";
import { adaOnServer } from "@testing/phones/services";
import { expect, onTestFinished, test, vi } from "vitest";
import { globalState } from "@/core/globalState";
import { prefService } from "@/core/prefs";
import { device } from "@/device";
import { socketService } from "@/transport";
import { pressAction, runAction } from "./actions";
import { resolveBindings } from "./bindings";
import { trackBannerEvent } from "./reports";
import { toCss } from "./style";
import { applyTheme, buildTheme } from "./theme";
import { MOST_NODES, type ResolvedNode, resolveTree } from "./tree";

/**
 * Strips the test server's own address, so that the table below holds only paths. A request to
 * another host would keep its full address and fail the comparison.
 */
const OWN_API = /^http:\/\/127\.0\.0\.1:\d+\/v9\/api\//;

const outputs = await watchOutputs();
/**
 * The chat's name contains a binding itself, which shows that filled-in text isn't searched for
 * bindings again.
 */
const context = { chat: { name: "Ben {{user.number}}", unread: 0 }, user: { number: "123" } };
const many = <Item>(count: number, item: Item) => Array.from({ length: count }, () => item);
/**
 * `nested(3)` is a row in a row around a text, so three nodes.
 */
const nested = (levels: number): object =>
  levels > 1 ? { type: "row", children: [nested(levels - 1)] } : { type: "text" };
/**
 * Counts the node, its spans and everything beneath it, the same things that use up `MOST_NODES`.
 * A tree that wasn't drawn counts 0.
 */
const sizeOf = (node?: ResolvedNode): number =>
  node ? node.children.reduce((sum, child) => sum + sizeOf(child), 1 + node.spans.length) : 0;

// A binding that is the whole text keeps its type, so the unread count stays the number 0. Within
// a longer text, an unknown name becomes "".
test.each([
  ["{{ chat.unread }}", 0],
  ["Hi {{chat.name}}", "Hi Ben {{user.number}}"],
  ["Hi {{group.name}}", "Hi "],
  ["{{constructor.name}}", undefined],
  [{ list: ["{{user}}", 1] }, { list: [context.user, 1] }],
])("%j is bound as %j", (value, bound) => {
  expect(resolveBindings(value, context)).toEqual(bound);
});

// `ink` takes two steps, through its pair to "$tokens.own" and on to "mine". `loop` is followed up
// to the limit and ends as its own reference. `bomb` holds a list, so `buildTheme` drops it and
// the reference stays as text.
test.each([
  ["$colors.black", globalState.colors.black],
  ["$tokens.ink", "mine"],
  [{ light: "only" }, "only"],
  ["$tokens.loop", "$tokens.loop"],
  ["$tokens.bomb", "$tokens.bomb"],
  ["$tokens.toString", "$tokens.toString"],
])("%j is themed as %j", (value, themed) => {
  const theme = buildTheme({
    ink: { light: "other", dark: "other", [globalState.theme]: "$tokens.own" },
    own: "mine",
    loop: "$tokens.loop",
    bomb: { light: many(50, "$tokens.bomb") },
  });
  expect(applyTheme(value, theme)).toEqual(themed);
});

// Depths 0 to 12 are drawn, hence 13 nodes of 40. In the flood, the root and 149 pairs take 299
// places and the next row the last one, without its text. With spans, one node and 299 spans make
// 300.
test.each<[string, object, number]>([
  ["an unknown type", { type: "toString", children: [nested(1)] }, 0],
  ["a condition of null", { type: "text", visibleIf: null }, 0],
  ["a condition that the slot can't meet", { type: "text", visibleIf: "{{group.id}}" }, 0],
  ["the condition 'false'", { type: "text", visibleIf: "false" }, 1],
  ["children of a text", { type: "text", children: [nested(1)] }, 1],
  ["fields of the wrong kind", { type: "row", props: 1, style: [], children: [null, "x"] }, 1],
  ["deep nesting", nested(40), 13],
  ["a flood of nodes", { type: "row", children: many(50_000, nested(2)) }, MOST_NODES],
  ["a flood of spans", { type: "richText", props: { spans: many(50_000, {}) } }, MOST_NODES],
])("what is drawn of %s", (_, root, size) => {
  expect(sizeOf(resolveTree(root, context, buildTheme()))).toBe(size);
});

// Of the seven properties only two survive: the padding under its CSS name, and the line height as
// a text with its unit.
test("a style can neither load anything nor leave its slot", () => {
  const css = toCss({
    position: "fixed",
    backgroundImage: "none",
    backgroundColor: "url(https://evil.test/)",
    color: "rgb(0 0 0); background: url(//evil.test)",
    width: { valueOf: 1 },
    paddingHorizontal: 4,
    lineHeight: 18,
  });
  expect(css).toEqual({ paddingInline: 4, lineHeight: "18px" });
});

test("a sequence skips what isn't allowed and ends at a failure", async () => {
  const openURL = vi.spyOn(device.links, "openURL");
  const actions = [
    { type: "navigate", screen: "reversePin" },
    { type: "openUrl", url: "javascript:alert(1)" },
    resolveBindings({ type: "openUrl", url: "{{name}}" }, { name: "https://evil.test" }),
    { type: "constructor" },
    { type: "navigate", screen: "Tutorials" },
    { type: "emit" },
    { type: "navigate", screen: "themeModal" },
  ];
  function emit(): never {
    throw new Error("refused");
  }
  await expect(runAction({ type: "sequence", actions }, { emit })).rejects.toThrow("refused");
  expect(outputs.moves).toEqual([{ type: "navigate", routeName: "Tutorials" }]);
  expect(openURL).not.toHaveBeenCalled();
});

test("a dismissal for some days isn't one for ever, though they come as text", async () => {
  const dismiss = vi.fn();
  // The missing value arrives as 0, distinct from the 7 that both the number and the text give.
  for (const days of [7, "7", undefined]) await runAction({ type: "dismiss", days }, { dismiss });
  expect(dismiss.mock.calls).toEqual([[7], [7], [0]]);
});

test("each event of a layout is reported once, and a dismissal is no tap", async () => {
  const sent = vi.spyOn(socketService, "emitSocketEvent");
  // Damaged stored reports must neither throw nor keep an event from being sent.
  prefService.setSetting("sdui_reported", "{damaged");
  const track = trackBannerEvent.bind(null, "spring");
  // "dismiss" isn't reported as a tap, "emit" is the first tap, and "sequence" is a second one
  // under the same key. Only "emit" is therefore sent.
  for (const type of ["dismiss", "emit", "sequence"]) await pressAction({ type }, { track });
  trackBannerEvent("", "shown");
  expect(sent.mock.calls.map(([, data]) => data)).toEqual([
    { id: "spring", event: "tap", action: "emit" },
  ]);
});

test("a request goes to our own server and to the path that the layout names, or nowhere", async () => {
  const { ada } = await adaOnServer();
  // Loaded anew, so that it runs on Ada's phone.
  const onPhone = await import("./actions");
  // Has to be taken before the stub is set, or the stub would call itself.
  const realFetch = fetch;
  const asked: string[] = [];
  vi.stubGlobal("fetch", (url: string, init: RequestInit) => {
    if (/evil/.test(url)) asked.push(new URL(url).href.replace(OWN_API, ""));
    return realFetch(url, init);
  });
  onTestFinished(() => void vi.unstubAllGlobals());

  // Each case gives an address, the value for `{{name}}` and the requests expected. An empty list
  // means that no such request reached `fetch`.
  const cases: [url: unknown, name: string, requested: string[]][] = [
    ["evil/{{name}}?n={{name}}", "a/../b?c#", ["evil/a%2F..%2Fb%3Fc%23?n=a%2F..%2Fb%3Fc%23"]],
    ["{{name}}", "//evil.test", ["%2F%2Fevil.test"]],
    ["users/{{name}}/evil", "..", []],
    ["../../evil", "", []],
    ["https://evil.test", "", []],
    ["HTTP:evil.test", "", []],
    ["//evil.test", "", []],
    ["/\\evil.test", "", []],
    [" \t//evil.test", "", []],
    ["/\n/evil.test", "", []],
    ["//one.invalid/evil", "", []],
    [["evil"], "", []],
  ];
  for (const [url, name, requested] of cases) {
    await onPhone.runAction(resolveBindings({ type: "api", url }, { name }));
    // `splice(0)` empties the record as it reads it, so each case starts with none.
    expect(asked.splice(0), JSON.stringify(url)).toEqual(requested);
  }

  const onSuccess = { type: "toast", message: "Done" };
  const onError = { type: "toast", message: "Failed" };
  // "nowhere" is a valid relative address, but the request fails, so `onError` shows its toast.
  await onPhone.runAction({ type: "api", url: "nowhere", onSuccess, onError });
  expect(ada.toast()).toBe("Failed");
  const url = `UserFriend/getuserreferral?friendNumber=${ada.userNumber}`;
  await onPhone.runAction({ type: "api", url, onSuccess, onError });
  expect(ada.toast()).toBe("Done");
});
