/** Around the licence agreement, and within it. */
export const agreement = {
  END_USER_LICENSE_AGREEMENT: "Licence agreement",
  AGREE_AND_CONTINUE: "Agree and continue",
  PRIVACY_POLICY: "Privacy policy",
  TERMS_AND_CONDITIONS: "Terms and conditions",
} as const;
