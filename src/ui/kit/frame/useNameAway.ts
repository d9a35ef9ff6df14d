import { type UIEvent, useState } from "react";

/** Scrolled further than this, a page that starts with a picture and a name has the name in its header. */
const NAME_ENDS_AT = 140;

export function useNameAway() {
  const [isNameAway, setNameAway] = useState(false);
  const followName = ({ currentTarget }: UIEvent<HTMLElement>) =>
    setNameAway(currentTarget.scrollTop > NAME_ENDS_AT);
  return { isNameAway, followName };
}
