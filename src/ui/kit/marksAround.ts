/** A `ref` that gives the nearest element around its own which matches `selector` this attribute. */
export const marksAround = (selector: string, attribute: string) => (element: Element | null) => {
  const around = element?.parentElement?.closest(selector);
  around?.toggleAttribute(attribute, true);
  return () => around?.removeAttribute(attribute);
};
