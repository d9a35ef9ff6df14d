/*
 * Holds the props with which the probe opens each modal. An entry is a function of the scene, so
 * it runs only when its modal's turn comes, and can use the friend, group, messages and files of
 * the filled account. The probe awaits the result before it emits the modal, which lets an entry
 * ask the server or the database first. Callbacks mostly do nothing, so that pressing something in
 * a modal doesn't lead on through them.
 */
import { ok } from "@testing/phones/registration";
import { apiService } from "@/api";
import { globalState } from "@/core/globalState";
import { downloadAllTutorialImages } from "@/core/media/tutorialImages";
import type { PropsOfModal, SlotName } from "@/core/modals";
import { dbService } from "@/db";
import { getAndroidSystemSounds } from "@/services/device/tones";
import { recoveryMeans, recoveryQuestions } from "./routes";
import type { Scene } from "./scene";

/**
 * The mapped type demands an entry for each slot, with the props of that very modal. A modal added
 * to the app without an entry here fails the type check.
 */
type ModalData = {
  [Name in SlotName]: (scene: Scene) => PropsOfModal<Name> | Promise<PropsOfModal<Name>>;
};

const ignore = () => {};
const send = async () => true;
/**
 * This helper and the next two differ only in how the prop is spelt: `callback`, `callBack` or
 * `closeCallback`. The modals don't agree on one spelling, so the helpers can't stand in for each
 * other.
 */
const callback = () => ({ callback: ignore });
const callBack = () => ({ callBack: ignore });
const closeCallback = () => ({ closeCallback: ignore });
const none = () => ({});
const panel = () => ({
  onAccSelect: ignore,
  addNewAccount: ignore,
  onClose: ignore,
  settingNavigation: ignore,
});
/**
 * Shared by the image and video modals, which spread it and add their own `image` and `send`. `as
 * const` keeps `kind` the literal "person" instead of widening it to any string.
 */
const toFriend = ({ friend }: Scene) => ({
  to: { kind: "person", name: friend.userName, user: { ...friend, appVersion: "9" } } as const,
  bubbleDuration: 0,
  callback: ignore,
});

/** What each modal is opened with. */
export const modalData: ModalData = {
  SlideUpPanel: panel,
  AccountRecoveryMain: callBack,
  SignoutModal: callBack,
  ConfirmDeviceLogoutModel: () => ({
    deviceName: "An old phone",
    isLinked: false,
    needsNewPin: true,
    isAllStored: async () => true,
    needsWords: () => false,
    callBack: ignore,
  }),
  QuestionsModal: () => ({ disableQuestions: [1], callBack: ignore }),
  // Two numbers, so that there is something to choose between, with the account's own already
  // selected.
  YarvoNumbers: ({ me, friend }) => ({
    yarvoNumbers: [me, friend.userNumber],
    selectedNumber: me,
    selectedNumberCallBack: ignore,
    callBack: ignore,
  }),
  WhatIsYarvoNumber: callback,
  UserAgreementModal: () => ({ showButton: true, callback: ignore }),
  ChangePin: callBack,
  ChangePinAlert: callBack,
  DecoyPinModal: ({ me }) => ({
    user: { userNumber: me },
    closeCallback: ignore,
    decoyPinCallback: ignore,
  }),
  ForgotPinModal: (scene) => ({ ...recoveryMeans(scene), callback: ignore }),
  PrivatePhraseModal: ({ me }) => ({
    number: me,
    phraseHint: "The street with the chestnuts",
    callback: ignore,
  }),
  SecurityQuestionModal: recoveryQuestions,
  SetupLoginIDModal: callBack,
  AccessIDReminderModal: callBack,
  ProfileOptionModal: () => ({ callback: ignore, successCallback: ignore }),
  YarvoPopUpModal: ({ me }) => ({ quon: me, cancelCallback: ignore, confirmCallback: ignore }),

  // `selected` repeats the second route by value. Whoever changes that route must change both.
  AvailableMediaModal: () => ({
    audioRoutes: [
      { name: "Speaker", type: "Speaker" },
      { name: "Phone", type: "Phone" },
      { name: "Headphones", type: "BluetoothA2DPOutput" },
    ],
    selected: { name: "Phone", type: "Phone" },
    onClose: ignore,
  }),
  CallNotAnsweredModal: ({ friend }) => ({
    isAudio: true,
    otherUser: friend,
    closeCallback: ignore,
  }),
  DoNotDisturbModal: callback,

  ShareMediaModal: () => ({ data: [{ type: "text", value: "Bring the keys" }], callBack: ignore }),
  ShareContactModal: ({ friend }) => ({
    shareThisContact: false,
    contactInfo: friend,
    callback: ignore,
  }),
  // Reactions are keyed by kind, and each kind lists the numbers of those who gave it: here one
  // kind, from two people.
  ReactionModal: ({ text, me, friend }) => ({
    reactions: { like: [me, friend.userNumber] },
    message: text,
    callBack: ignore,
  }),
  messageDetailModal: ({ text }) => ({ message: text, callBack: ignore }),
  groupResendListModal: ({ text }) => ({ message: text }),
  fileExpireModal: callBack,
  OfflineLock: ({ friend }) => ({ otherUser: friend, callback: ignore }),
  limitModal: callBack,

  UserDetailModal: ({ friend }) => ({ otherUser: friend, callback: ignore }),
  // The referral is asked of the server first, and the modal opens only once the answer is there.
  // If the request rejects, opening fails and the test stops with this modal's name.
  ReqMsgPopup: async ({ friend: { userNumber, userName } }) => ({
    params: { userNumber, userName, otherUser: await ok(apiService.getUserReferral(userNumber)) },
    isFromQrScreen: true,
    onPress: ignore,
    closeModalCallback: ignore,
  }),
  AddFriendModal: callBack,
  AddFriendOptions: callBack,
  ContactsListForCall: () => ({ callCallback: ignore }),
  ReportUser: ({ friend }) => ({
    userNumber: friend.userNumber,
    reportModule: "user",
    reportIdentifier: friend.userNumber,
    callback: ignore,
  }),
  MessageReportModal: ({ text }) => ({ reportedMsg: text, callBack: ignore }),
  numberCardModal: callBack,

  CreateGroupModal: () => ({ isNewGroup: true }),
  // Name and description come from the group in the scene, so the form opens already filled in.
  EditGroupProfileModal: ({ groupId, group }) => ({
    groupId,
    name: group.groupName,
    description: group.groupDescription,
  }),
  GroupDescriptionModal: () => ({ onDescriptionUpdate: async () => {}, closeCallBack: ignore }),
  GroupMemberInfoModal: ({ groupId, friend }) => ({ groupId, userNumber: friend.userNumber }),
  groupOptionsModal: ({ groupId }) => ({ groupId }),
  groupLinkShareModal: ({ groupId }) => ({ groupId }),

  MenuModal: none,
  SwitchModal: panel,
  WhatsNewModal: callBack,
  // The props carry only the callback, so the pictures reach the app through
  // `globalState.imagesPath`, which has to be set before this returns. Paths that are null are
  // dropped: [a, null, b] becomes [a, b]. The theme is read at the time of opening, so each look
  // asks for its own pictures.
  WhatsNew2Modal: async () => {
    const paths = await downloadAllTutorialImages("en", globalState.theme);
    globalState.imagesPath = paths.filter((path) => path !== null);
    return closeCallback();
  },
  // `origin` is that of the page itself, so the clip comes from the site's folder, into which the
  // test has copied it.
  TutorialVideosModal: () => ({
    videos: [
      { category: "features", url: `${origin}/clip.mp4`, title: "First steps", description: "" },
    ],
  }),

  ChatImageModal: (scene) => ({
    ...toFriend(scene),
    allowDownload: true,
    image: [scene.photo],
    send,
  }),
  // Unlike the image modal, which takes a list, this one takes a single object: the clip's
  // metadata together with its file. It is async because the scene reads the clip only when asked.
  ChatVideoModal: async (scene) => ({
    ...toFriend(scene),
    allowDownload: true,
    image: await scene.video(),
    send,
  }),
  ChatCameraModal: callback,
  ImageCropModal: ({ photo }) => ({ picture: photo.compressed, callback: ignore }),
  ViewOnceInfoModal: callback,
  // `selectedMsg` is an index into the list, so with one picture it can only be 0.
  ChatMediaModal: ({ picture }) => ({ allMessasges: [picture], selectedMsg: 0, onPress: ignore }),
  // This modal wants an address and not a file, so the photo in memory is given an object URL.
  SwipeableImageModal: ({ photo }) => ({ url: URL.createObjectURL(photo.compressed.file) }),
  SaveMediaOptionsModal: () => ({ messageType: "image", fromChat: "", callBack: ignore }),
  DocumentModal: ({ document }) => ({
    file: document,
    fileName: document.name,
    fileType: ".pdf",
    callBack: ignore,
  }),
  VoiceFilterModal: ({ chatId }) => ({ chatId, callBack: ignore }),
  StickersModal: callBack,
  // Both lists are read from the database before the modal opens, one after the other.
  WallpaperSelectionModal: async ({ chatId }) => ({
    chatId,
    stored: null,
    appWallpapers: await dbService.getChatWallpaers(),
    artWallpapers: await dbService.getArtWallpapers(),
    callBack: ignore,
    onPhotoRemoved: ignore,
  }),
  ThemePopup: callBack,

  NotificationSoundsModal: () => ({ soundsList: getAndroidSystemSounds() }),
  LinkDeviceLearnMoreModal: callback,
  vemmoAuthModal: () => ({ url: "vemmo://sign-in", onClose: ignore }),

  UpdateScreen: none,
  // Each part of the time is a string, also the zeros. The values are fixed, so they don't depend
  // on when the test runs.
  MaintenanceModal: () => ({
    mntData: {
      mntType: "ARRIVING",
      hours: "1",
      minutes: "20",
      seconds: "0",
      mntHowLongHours: "2",
      mntHowLongMinutes: "0",
      mntHowLongSeconds: "0",
    },
    closeCallback: ignore,
  }),
  SlowInternetModal: callBack,
  BackedupDbModal: callBack,
  OfflineLockInfoMdoal: callBack,
  DecoyPinDisableModal: closeCallback,
};
