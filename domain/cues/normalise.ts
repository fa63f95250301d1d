// Cues and cue lists as they come from files of any age.

import { copyRecord, createRecord, isRecord } from '../core/maps';
import { clampNumber, isFiniteNumber } from '../core/numbers';
import { normaliseEffects } from '../effects/instance';
import { normalisePixelMapperSnapshot } from '../pixel-mapper/layouts';
import type { PixelMapperLayout, PixelMapperSnapshot } from '../pixel-mapper/records';
import type { Cue } from './records';
