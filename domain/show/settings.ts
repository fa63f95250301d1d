import type { UserSetting } from '../records/show';

interface Setting<Value> {
  /** What counts while the show says nothing, or something that cannot be. */
  standard: Value;
  /** All values that can be. Without them, any of the same type. */
  choices?: readonly Value[];
  /** The setting that counts in place of the standard value. */
  follows?: string;
}

/** What an operator can choose for a show, by the key under which the show keeps it. */
const showSettings = {
  paletteApplyNoSelection: setting(false),
  confirmDestructiveActions: setting(true),
  onscreenKeyboardEnabled: setting(false),
  onscreenKeyboardSelectAll: setting(false),
  automaticTempoDetectionEnabled: setting(false),
  ltcAudioInputId: setting(''),
  tempoAudioInputId: setting('', { follows: 'ltcAudioInputId' }),
  tempoAudioInputChannel: setting('1'),
  pixelMapperAudioInputId: setting(''),
  pixelMapperAudioInputChannel: setting('1'),
  visualiserMode: setting<'2d' | '3d'>('2d', { choices: ['2d', '3d'] }),
  visualiser3dPhysicalEmitters: setting(false),
  visualiser3dDebug: setting(false),
  visualiser3dGrid: setting(true),
  visualiser3dLabels: setting(false),
  visualiser3dBeams: setting(true),
  visualiser3dHaze: setting(true),
  visualiser3dHazeDensity: setting(0.018),
  visualiser3dBeamExposure: setting(1),
  visualiser3dQuality: setting<'low' | 'medium' | 'high'>('medium', { choices: ['low', 'medium', 'high'] }),
  visualiser3dResolution: setting(1, { choices: [0.5, 1, 1.5, 2] }),
  visualiser3dTransformMode: setting<'translate' | 'rotate'>('translate', { choices: ['translate', 'rotate'] }),
  visualiser3dTransformSnap: setting(false),
};

function setting<Value>(standard: Value, more: Omit<Setting<Value>, 'standard'> = {}): Setting<Value> {
  return { standard, ...more };
}

export type ShowSettingKey = keyof typeof showSettings;
export type ShowSettingValue<Key extends ShowSettingKey> = (typeof showSettings)[Key]['standard'];

export function readShowSetting<Key extends ShowSettingKey>(
  userSettings: readonly UserSetting[],
  key: Key,
): ShowSettingValue<Key> {
  const { standard, choices, follows }: Setting<unknown> = showSettings[key];
  const value = userSettings.find((stored) => stored.key === key)?.value;
  const fits = choices ? choices.includes(value) : typeof value === typeof standard;
  if (fits) return value as ShowSettingValue<Key>;
  return follows ? readShowSetting(userSettings, follows as Key) : (standard as ShowSettingValue<Key>);
}

/** Changes the list. */
export function writeShowSetting<Key extends ShowSettingKey>(
  userSettings: UserSetting[],
  key: Key,
  value: ShowSettingValue<Key>,
): void {
  const stored = userSettings.find((entry) => entry.key === key);
  if (stored) stored.value = value;
  else userSettings.push({ key, value });
}

/** The settings that a new show says itself. */
export function createUserSettings(): UserSetting[] {
  const keys: ShowSettingKey[] = [
    'paletteApplyNoSelection',
    'confirmDestructiveActions',
    'onscreenKeyboardEnabled',
    'onscreenKeyboardSelectAll',
  ];
  return keys.map((key) => ({ key, value: showSettings[key].standard }));
}
