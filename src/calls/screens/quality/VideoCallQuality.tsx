/*
 * Lists presets for the video of calls in blocks, and a tapped row writes its preset straight into
 * callState, with no step for saving. The marks are worked out from that store on each render, so
 * they also follow changes made elsewhere. createPeers reads the same store once per call, so a
 * new choice counts from the next call on.
 */
import { useStore } from "@/core/createStore";
import { callState } from "@/core/state/calls";
import { type TextKey, translateText } from "@/core/texts";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { useLeave } from "@/ui/shell/navigation/place";
import { recordFrom } from "@/wire/json";

type Settings = ReturnType<typeof callState.get>;

interface Preset {
  text: string;
  /**
   * Its keys are those of the call state, because isChosen looks up the held value by the same
   * name.
   */
  setting: Partial<Settings>;
}

const DIMENSIONS: Preset[] = [
  { text: "640x360 (360p)", setting: { streamWidth: { dimWidth: 640, dimHeight: 360 } } },
  { text: "640x480 (480p)", setting: { streamWidth: { dimWidth: 640, dimHeight: 480 } } },
  { text: "1280x720 (720p)", setting: { streamWidth: { dimWidth: 1280, dimHeight: 720 } } },
];

const FRAME_RATES = [10, 15, 20, 30].map((frValue) => ({
  text: `${frValue} fps`,
  setting: { streamFrameRate: { frValue } },
}));

/**
 * The store holds bits per second: 500 is shown as "500 kbps" and stored as 500000.
 */
const BITRATES = [300, 500, 800].map((kbps) => ({
  text: `${kbps} kbps`,
  setting: { streamMaxBitrate: { brValue: kbps * 1000 } },
}));

const SCALES = [1, 1.2, 1.5, 1.8, 2].map((rsValue) => ({
  text: String(rsValue),
  setting: { streamResolutionScale: { rsValue } },
}));

const SECTIONS: [TextKey, Preset[]][] = [
  ["VIDEO_DIMENSIONS", DIMENSIONS],
  ["VIDEO_FRAME_RATE", FRAME_RATES],
  ["VIDEO_BIT_RATE", BITRATES],
  ["VIDEO_RESOLUTION_SCALE", SCALES],
];

/** The server's records carry more fields than these. */
function isChosen({ setting }: Preset, settings: Settings): boolean {
  // Fields that the preset doesn't name are ignored, and the values are compared by identity, so
  // they must be plain numbers or strings. With 640 by 480 held, the 360p preset matches in width
  // but fails in height, and only the 480p row is marked.
  return Object.entries(setting).every(([name, wanted]) => {
    const held = recordFrom(Reflect.get(settings, name));
    return Object.entries(recordFrom(wanted)).every(([field, value]) => held[field] === value);
  });
}

/** How the app's own video calls are filmed and sent, until the app restarts or the server says otherwise. */
export function VideoCallQuality() {
  const settings = useStore(callState);
  return (
    <Screen>
      <SettingHeaderComponent title={translateText("VIDEO_CALL_QUALITY")} onBack={useLeave()} />
      <ScrollArea>
        {SECTIONS.map(([title, presets]) => (
          <Block key={title} title={translateText(title)}>
            {presets.map((preset) => {
              const isSelected = isChosen(preset, settings);
              return (
                <SettingListItem
                  key={preset.text}
                  text={preset.text}
                  aria-pressed={isSelected}
                  showAdded={isSelected}
                  DontShowArrow
                  onClick={() => callState.set(preset.setting)}
                />
              );
            })}
          </Block>
        ))}
      </ScrollArea>
    </Screen>
  );
}
