/** Making a group, and choosing who is in it. */
export const groupMembers = {
  GROUP_NAME_PLACEHOLDER: "Group name",
  GROUP_DESC_PLACEHOLDER: "Description (optional)",
  GROUP_DESCRIPTION: "Description",
  ADD_GROUP_DESCRIPTION: "Add a description",
  IS_NOT_A_VALID_GROUP_NAME: "“{0}” can’t be a group’s name. Choose another.",
  CHOOSE_MEMBERS: "Add members",
  CREATE: "Create",
  NOT_ALL_INVITED: "Some people couldn’t be invited: {0}",
  REFUSES_INVITATIONS: "Doesn’t take group invitations",
  INVITED_BY_CONTACTS_ONLY: "They need to add you first",
  ALREADY_IN_GROUP: "Already in the group",
} as const;
