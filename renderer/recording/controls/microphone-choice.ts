import {
  type AudioDeviceInfo,
  DEFAULT_MIC_DEVICE_ID,
  isMicMuted,
  MUTED_MIC_DEVICE_ID,
} from '#shared/recording/microphone.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';

const LONGEST_NAME = 40;
const LONGEST_MISSING_NAME = 28;

export interface MicrophoneEntry {
  value: string;
  label: string;
}

interface Chosen {
  devices: readonly AudioDeviceInfo[];
  /** Null: the system's default. */
  selectedDeviceId: string | null;
  /** Of the chosen device, from when it was last there. */
  lastKnownName: string | undefined;
  /** The devices aren't known yet. */
  isLoading: boolean;
}

/** The mark comes on top of the given length. */
const shorten = (name: string, longest: number) =>
  // Half an emoji at the end would show as a broken character.
  name.length > longest ? `${name.slice(0, longest).replace(/[\uD800-\uDBFF]$/, '')}...` : name;

const nameOf = ({ id, name }: AudioDeviceInfo) =>
  shorten(name || `Microphone ${id.slice(0, 8)}`, LONGEST_NAME);

/** What the list of microphones offers, and which entry stands for the choice; `t` reads the `common` texts. */
export function microphoneChoice(
  { devices, selectedDeviceId, lastKnownName, isLoading }: Chosen,
  t: TextLookup,
): { entries: MicrophoneEntry[]; value: string; label: string } {
  const defaultDevice = devices.find(({ isDefault }) => isDefault) ?? devices[0];
  const isDefault = selectedDeviceId === null || selectedDeviceId === DEFAULT_MIC_DEVICE_ID;
  const defaultLabel = defaultDevice
    ? t('defaultMicrophoneWithName', { name: nameOf(defaultDevice) })
    : t('defaultMicrophone');

  const entries: MicrophoneEntry[] = [
    ...(defaultDevice ? [{ value: DEFAULT_MIC_DEVICE_ID, label: defaultLabel }] : []),
    { value: MUTED_MIC_DEVICE_ID, label: t('muteMicrophone') },
    ...devices.map((device) => ({ value: device.id, label: nameOf(device) })),
  ];
  const isMissing =
    !isDefault &&
    !isMicMuted(selectedDeviceId) &&
    !isLoading &&
    !devices.some(({ id }) => id === selectedDeviceId);
  if (isMissing) {
    const name = shorten(lastKnownName || t('microphone'), LONGEST_MISSING_NAME);
    entries.push({ value: selectedDeviceId, label: t('microphoneNotConnected', { name }) });
  }

  const value = isDefault ? (defaultDevice ? DEFAULT_MIC_DEVICE_ID : '') : selectedDeviceId;
  return { entries, value, label: entries.find((entry) => entry.value === value)?.label ?? defaultLabel };
}
