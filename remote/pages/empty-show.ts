import type { MavrinStateSnapshot } from '../../domain/remote/snapshot';

/** Until the desk has told about its own. */
export const emptyShow: MavrinStateSnapshot = {
  showName: '',
  interfaceLocked: false,
  desktopName: '',
  grandMaster: 0,
  blackout: false,
  freezeOutput: false,
  outputStatus: '',
  unsentUniverses: [],
  activePageId: '',
  fixtures: [],
  locations: [],
  groups: [],
  availableAttributes: [],
  playbackPages: [],
  playbacks: [],
  cueLists: [],
  timecodeClocks: [],
  macros: [],
  showCues: [],
  selectedFixtureIds: [],
  highlightedFixtureId: null,
  choosingPhone: null,
  programmerAverage: {},
  universes: [],
};
