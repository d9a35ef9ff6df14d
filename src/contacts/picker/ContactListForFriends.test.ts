/*
 * Renders the picker to static markup, where React runs no effects, so the check sees the screen
 * as it is before any effect could have read contacts.
 */
import { withFreshDatabase } from "@testing/database";
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { Provider } from "react-redux";
import { expect, test, vi } from "vitest";
import { appStore } from "@/core/store";
import { translateText } from "@/core/texts";
import { ContactListForFriends } from "./ContactListForFriends";

withFreshDatabase();

test("nobody is told that he has no contacts before they are read", () => {
  vi.stubGlobal("innerHeight", 800);
  const children = createElement(ContactListForFriends, { callCallback() {} });
  const props = { store: appStore, children };
  const markup = renderToStaticMarkup(createElement(Provider, props));
  // The title shows that the screen was rendered at all; without it the next check would pass on
  // empty markup too.
  expect(markup).toContain(translateText("ADD_MEMBERS"));
  expect(markup).not.toContain(translateText("NO_FRIENDS"));
});
