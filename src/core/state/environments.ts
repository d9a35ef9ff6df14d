import { device } from "@/device";
import { prefService, prefs, setItemsInSharedKeyChain } from "../prefs";

export type EnvironmentKey = "prodURL" | "chinaRegion" | "ru";

/** The base of each server role. Clients append their endpoint paths. */
export interface ApiUrls {
  socket: string;
  node: string;
  api: string;
  stickerApi: string;
  maintenance: string;
  fileUploader: string;
  callingServer: string;
  tutorialsApi: string;
  crashApi: string;
  friendsApi: string;
  yarvobackup: string;
  heartBeat: string;
}

export interface Environment {
  isDev: EnvironmentKey;
  apiUrls: ApiUrls;
  mediaSoupUrls: { socket: string };
  /** Where the tutorial pictures lie. */
  tutorialFilesUrl: string;
  /** Invitations lead to this address. */
  linksUrl: string;
  /** The web site with the FAQ, the privacy policy and the terms. */
  siteUrl: string;
}

const CHINESE_REGIONS = ["cn", "hk", "tw", "mo"];
const CHINESE_LANGUAGES = ["zhs", "zht"];

export function chooseEnvironment(region: string, language: string): EnvironmentKey {
  if (region.toLowerCase() === "ru") return "ru";
  const isChinese =
    CHINESE_REGIONS.includes(region.toLowerCase()) ||
    CHINESE_LANGUAGES.includes(language.toLowerCase());
  return isChinese ? "chinaRegion" : "prodURL";
}

const REGION_SUFFIX: Record<EnvironmentKey, string> = {
  prodURL: "",
  chinaRegion: "_CN",
  ru: "_RU",
};

/**
 * Every role is served from `origin` unless the build names a host for it: `VITE_YARVO_URL_<ROLE>`
 * for everybody, the same with `_CN` or `_RU` appended for one region. The paths are fixed.
 */
export function buildEnvironment(
  key: EnvironmentKey,
  origin: string,
  settings: Readonly<Record<string, string | undefined>>,
): Environment {
  const host = (role: string) => {
    const name = `VITE_YARVO_URL_${role}`;
    return (settings[name + REGION_SUFFIX[key]] || settings[name] || origin).replace(/\/$/, "");
  };
  return {
    isDev: key,
    apiUrls: {
      socket: key === "ru" ? `${host("SOCKET")}/` : host("SOCKET"),
      node: `${host("SOCKET")}/api`,
      api: `${host("API")}/v9/api`,
      stickerApi: `${host("STICKER_API")}/sticker/api`,
      maintenance: host("MAINTENANCE"),
      fileUploader: `${host("FILE_UPLOADER")}/api`,
      callingServer: host("CALLING_SERVER"),
      tutorialsApi: `${host("TUTORIALS_API")}/api/`,
      crashApi: `${host("CRASH_API")}/api`,
      // The regions have no friends service of their own: their main API answers for it.
      friendsApi: key === "prodURL" ? `${host("FRIENDS_API")}/api/` : `${host("API")}/v9/api`,
      yarvobackup: host("BACKUP"),
      heartBeat: `${host("HEART_BEAT")}/`,
    },
    mediaSoupUrls: { socket: host("GROUP_CALLS") },
    tutorialFilesUrl: host("TUTORIAL_FILES"),
    linksUrl: host("LINKS"),
    siteUrl: host("SITE"),
  };
}

/** Leaves the addresses and the device's identity where the device services look for them. */
export async function publishEnvironment({ apiUrls }: Environment): Promise<void> {
  const { model, uniqueId } = device.info;
  prefs.callingURL.set(apiUrls.callingServer);
  prefs.socketBridgeURL.set(apiUrls.socket);
  prefs.sDeviceModel.set(model);
  prefs.sDeviceChannel.set("android");
  prefs.sDeviceUdid.set(uniqueId);
  prefs.sDefaultLanguage.set(prefService.getDefaultLanguage());
  await Promise.all([
    setItemsInSharedKeyChain("pushURL", apiUrls.node),
    setItemsInSharedKeyChain("sDeviceUdid", uniqueId),
  ]);
}
