import * as creating from "./creating";
import * as erasing from "./erasing";
import * as joining from "./joining";
import * as leaving from "./leaving";
import * as settings from "./settings";
import * as writing from "./writing";

const { sendAddRequest, ...founding } = creating;

/** All that a person does with a group. Each rejects with an error that `failureText` explains. */
export const groupActions = {
  ...founding,
  ...joining,
  ...leaving,
  ...settings,
  ...writing,
  ...erasing,
};
