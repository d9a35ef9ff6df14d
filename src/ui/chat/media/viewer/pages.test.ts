/*
 * Checks which picture is on screen after messages leave an open viewer. The gallery's four
 * messages make five pages, and every row opens on the album's second picture, at index 3.
 */
import { expect, test } from "vitest";
import { EMsgTypes } from "@/wire/enums";
import { messageFrom } from "@/wire/records/message";
import { keepOnly, type Paging, pagingOf } from "./pages";

const photo = (id: number) => messageFrom({ id, type: EMsgTypes.image, content: `${id}.jpg` });
const album = messageFrom({ id: 3, type: EMsgTypes.multiImages, content: '["a.jpg","b.jpg"]' });
const GALLERY = [photo(1), photo(2), album, photo(4)];
/**
 * With no page left the index is -1, so this gives undefined.
 */
const shown = ({ pages, index }: Paging) => pages[index]?.path;

test.each([
  ["an earlier one", 2, [2, 3, 4], "b.jpg"],
  ["the album on screen", 2, [1, 2, 4], "4.jpg"],
  ["the album and all after it", 2, [1, 2], "2.jpg"],
  ["all", 2, [], undefined],
])("after erasing %s", (_, selected, living, path) => {
  const opened = pagingOf(GALLERY, selected, 1);
  expect(shown(opened)).toBe("b.jpg");
  expect(shown(keepOnly(opened, new Set(living)))).toBe(path);
});
