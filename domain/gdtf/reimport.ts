import { mapUnchanged } from '../core/identity';
import type { Attribute, ChannelFunction, ChannelSet, Personality } from '../records/fixture-types';
import type { ParsedGdtfFixture } from '../records/gdtf';
import type { EncodedFile } from './archive';
import { buildCellLayout } from './cell-layout';
import { createPersonalitiesFromGdtf, gdtfImporterVersion } from './fixture-types';

// Fixture types of older imports lack what the console has learnt to read since. Reading their files again adds it and
// leaves alone what an operator may have changed.

/** The type with what its file says about geometry, emitters, wheels and conditions, and with its own attributes. */
export function reimportGdtfMode(personality: Personality, fixture: ParsedGdtfFixture): Personality {
  const { mode: modeName, metadata, importReport } = personality;
  const mode = fixture.modes.find(({ id, name }) => id === modeName || name === modeName);
  if (!mode) throw new Error(`The GDTF archive does not contain mode ${modeName}.`);
  const [fresh] = createPersonalitiesFromGdtf(fixture, [mode.name]);
  if (!fresh) throw new Error(`The GDTF mode ${modeName} could not be imported.`);

  const freshAttributes = new Map(
    [fresh, ...(fresh.segments ?? [])]
      .flatMap(({ attributes }) => attributes)
      .map((attribute) => [placeOf(attribute), attribute]),
  );
  const refresh = (attribute: Attribute) => refreshAttribute(attribute, freshAttributes.get(placeOf(attribute)));
  return buildCellLayout({
    ...personality,
    attributes: personality.attributes.map(refresh),
    ...(personality.segments && {
      segments: personality.segments.map((segment) => ({ ...segment, attributes: segment.attributes.map(refresh) })),
    }),
    metadata: {
      ...metadata,
      gdtfModels: fresh.metadata?.gdtfModels,
      gdtfGeometries: fresh.metadata?.gdtfGeometries,
      gdtfEmitters: fresh.metadata?.gdtfEmitters,
      gdtfRootGeometry: fresh.metadata?.gdtfRootGeometry,
      gdtfPanGeometry: fresh.metadata?.gdtfPanGeometry,
      gdtfTiltGeometry: fresh.metadata?.gdtfTiltGeometry,
      gdtfBeamGeometry: fresh.metadata?.gdtfBeamGeometry,
      wheels: fresh.metadata?.wheels,
      gdtfArchiveDataUrl: metadata?.gdtfArchiveDataUrl ?? fixture.archiveDataUrl,
    },
    importReport: importReport ? { ...importReport, importerVersion: gdtfImporterVersion } : fresh.importReport,
  });
}

/** Every DMX break has channels of the same numbers. */
const placeOf = ({ channel, gdtf }: Attribute) => `${gdtf?.dmxBreak ?? 1}:${channel}`;

function refreshAttribute(attribute: Attribute, fresh: Attribute | undefined): Attribute {
  const { gdtf, presets } = attribute;
  if (!fresh?.gdtf) return attribute;
  const { emitter, modeMaster, modeMasterAttribute, modeFrom, modeTo } = fresh.gdtf;
  return {
    ...attribute,
    presets:
      presets &&
      mapUnchanged(presets, (preset) => {
        const counterpart = fresh.presets?.find(({ label, value }) => label === preset.label && value === preset.value);
        if (!counterpart?.prismFacets) return preset;
        const { prismFacets, prismFacetTransforms } = counterpart;
        return { ...preset, prismFacets, prismFacetTransforms };
      }),
    gdtf: {
      ...gdtf,
      geometry: gdtf?.geometry || fresh.gdtf.geometry,
      emitter,
      modeMaster,
      modeMasterAttribute,
      modeFrom,
      modeTo,
      channelSets: refreshSets(gdtf?.channelSets, fresh.gdtf.channelSets),
      channelFunctions: gdtf?.channelFunctions?.map((own) => refreshFunction(own, fresh.gdtf?.channelFunctions)),
    },
  };
}

interface Range {
  label: string;
  dmxFrom: number;
}

const counterpartOf = <T extends Range>(own: Range, fresh: readonly T[] = []) =>
  fresh.find(({ label, dmxFrom }) => label === own.label && dmxFrom === own.dmxFrom);

function refreshFunction(own: ChannelFunction, freshFunctions: readonly ChannelFunction[] | undefined) {
  const fresh = counterpartOf(own, freshFunctions);
  if (!fresh) return own;
  return {
    ...own,
    value: fresh.value ?? own.value,
    modeMaster: fresh.modeMaster ?? own.modeMaster,
    modeMasterAttribute: fresh.modeMasterAttribute ?? own.modeMasterAttribute,
    modeFrom: fresh.modeFrom ?? own.modeFrom,
    modeTo: fresh.modeTo ?? own.modeTo,
    physicalFrom: own.physicalFrom ?? fresh.physicalFrom,
    physicalTo: own.physicalTo ?? fresh.physicalTo,
    unit: own.unit ?? fresh.unit,
    channelSets: refreshSets(own.channelSets, fresh.channelSets),
  };
}

function refreshSets(sets: ChannelSet[] | undefined, freshSets: readonly ChannelSet[] | undefined) {
  return sets?.map((own) => {
    const fresh = counterpartOf(own, freshSets);
    if (!fresh) return own;
    return {
      ...own,
      value: own.value ?? fresh.value,
      physicalFrom: own.physicalFrom ?? fresh.physicalFrom,
      physicalTo: own.physicalTo ?? fresh.physicalTo,
      prismFacets: fresh.prismFacets ?? own.prismFacets,
      prismFacetTransforms: fresh.prismFacetTransforms ?? own.prismFacetTransforms,
      animationSystem: fresh.animationSystem ?? own.animationSystem,
    };
  });
}

/** The file that a type came from, as the type has kept it. */
export function embeddedArchive({ sourceFile, model }: Personality, archiveDataUrl: string): EncodedFile {
  const start = archiveDataUrl.indexOf(',');
  if (!archiveDataUrl.slice(0, start + 1).endsWith(';base64,'))
    throw new Error('The embedded GDTF archive is invalid.');
  return { name: sourceFile || `${model}.gdtf`, base64: archiveDataUrl.slice(start + 1) };
}

/** The same from the file that the type itself, or another of its fixture, still has. */
export async function reimportFromEmbeddedArchive(
  personality: Personality,
  archiveDataUrl: string,
  readFile: (file: EncodedFile) => Promise<ParsedGdtfFixture>,
): Promise<Personality> {
  return reimportGdtfMode(personality, await readFile(embeddedArchive(personality, archiveDataUrl)));
}
