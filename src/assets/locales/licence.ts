/**
 * The licence agreement, which holds as it stands in English. Whoever runs the service should have it
 * read by their own lawyer.
 */
export const licence = {
  EFFECTIVE_DATE: "Effective date",
  AGREEMENT: "Agreement",
  END_USER: "End User",
  APPLICATION: "Application",
  OR: "or",
  AND: "and",
  BINDING_AGREEMENT: "is a binding agreement between you",
  EULA_TEXT1: "The terms on which you may use Yarvo",
  EULA_TEXT4: "This end user licence agreement",
  EULA_TEXT1_B: "It governs your use of the Yarvo app (with its documentation, the",
  EULA_TEXT2:
    "By using the Application you accept this Agreement. If you don’t accept it, don’t use the Application.",
  EULA_TEXT3H: "Licence",
  EULA_TEXT3: "The Company grants you a limited, non-exclusive, non-transferable licence to:",
  EULA_TEXT1_A: "install and use the Application on devices that you own or control.",
  EULA_TEXT_2: "What you may not do",
  EULA_TEXT2A: "Copy the Application, except as a licence or the law allows.",
  EULA_TEXT2B: "Pass a changed Application off as the Company’s.",
  EULA_TEXT2C: "Enter accounts or systems that aren’t yours.",
  EULA_TEXT2D: "Remove notices of copyright or trade marks.",
  EULA_TEXT2E: "Rent out or sell access to the Application.",
  EULA_TEXT2F: "Use the Application to break the law or to harm others.",
  EULA_TEXT3AH: "Reservation of rights",
  EULA_TEXT3A:
    "The Application is licensed to you, not sold. The Company keeps all rights that it doesn’t grant here.",
  EULA_TEXT4A: "Your information",
  EULA_TEXT4_1:
    "To run your account, the Company keeps your Quon, your profile and settings, your contacts’ Quons and details of your devices and their use of the Application.",
  EULA_TEXT4_2:
    "Your one-to-one messages are encrypted on your device. The Company keeps them in that form until they are delivered.",
  EULA_TEXT5_1H: "Content and services",
  EULA_TEXT5_1: "The Application may lead to the Company’s web site, which falls under its",
  EULA_TEXT5_2: "Some services may ask you to accept the",
  EULA_TEXT5_3: "Your rights over your information are set out in the",
  EULA_TEXT6H: "Updates",
  EULA_TEXT6:
    "The Company may issue updates that add, change or remove features. When you are online:",
  EULA_TEXT6_A: "the Application may update itself; or",
  EULA_TEXT6_B: "you may be asked to update it.",
  EULA_TEXT6_2:
    "An Application that is out of date may stop working. Updates fall under this Agreement.",
  EULA_TEXT7: "Term and termination",
  EULA_TEXT7_A: "This Agreement runs from your first use until you or the Company end it.",
  EULA_TEXT7_B: "You may end it by closing your account and removing the Application.",
  EULA_TEXT7_C: "The Company may end it if you break it, or if the service closes.",
  EULA_TEXT7_D: "When it ends:",
  EULA_TEXT7_D1: "the rights it grants you end,",
  EULA_TEXT7_D2: "you must stop using the Application.",
  EULA_TEXT7_E: "Its end leaves untouched the rights that either side has gained by then.",
  EULA_TEXT8H: "No warranty",
  EULA_TEXT8:
    "The Application is provided as it is. The Company doesn’t promise that it is always available or free of errors.",
  EULA_TEXT8_B: "This doesn’t limit rights that the law gives you as a consumer.",
  EULA_TEXT9: "Limit of liability",
  EULA_TEXT9_A:
    "As far as the law allows, the Company isn’t liable for lost data, lost profit or indirect loss.",
  EULA_TEXT9_B: "Nothing here limits a liability that the law doesn’t allow to be limited.",
  EULA_TEXT10H: "Indemnity",
  EULA_TEXT10:
    "You are responsible for what you send, and for claims that arise from your breach of this Agreement.",
  EULA_TEXT11H: "Export rules",
  EULA_TEXT11:
    "The Application uses encryption. You must keep to the rules on it that apply where you are.",
  EULA_TEXT12H: "Severability",
  EULA_TEXT12: "If a term of this Agreement can’t be enforced, the others still hold.",
  EULA_TEXT13H: "Governing law",
  EULA_TEXT13:
    "The law of the place where the Company is established applies, as far as the law of your home allows.",
  EULA_TEXT14H: "Entire agreement",
  EULA_TEXT14:
    "This Agreement and the documents it names are all that is agreed about the Application.",
  EULA_TEXT15H: "Waiver",
  EULA_TEXT15: "A right that isn’t used at once isn’t given up.",
} as const;
