import { ListParts, type RecordPart, splitLists } from '../core/record-parts';
import type { Personality } from '../records/fixture-types';
import type { MvrAsset, MvrNode, SceneObject } from '../records/scene';
import type { ExportedPart } from './exported-parts';
import type { MvrFixture, MvrImportResult } from './records';

/** A scene file as it was read, with the fixture types that it brings. */
export interface ReadMvr extends MvrImportResult {
  types: Personality[];
}

export type MvrReaderReply = RecordPart | 'done' | { error: string };

/** Written when all parts are there. */
export type MvrWriterRequest = ExportedPart | 'write';
export type MvrWriterReply = { archive: Uint8Array<ArrayBuffer>; error?: undefined } | { error: string };

/** The result is used up. */
export function splitMvr({ types, showObjects, fixtures, scene, ...rest }: ReadMvr): Generator<RecordPart> {
  const { assets, nodes, ...kept } = scene;
  const head = [{ ...rest, scene: kept }];
  return splitLists({ assets, showObjects, types, nodes, fixtures, head }, { types: 1, nodes: 300, fixtures: 300 });
}

export class MvrParts extends ListParts {
  get whole(): ReadMvr {
    const list = <T>(name: string) => (this.lists.get(name) ?? []) as T[];
    const [head] = list<Pick<ReadMvr, 'warnings' | 'provider' | 'version' | 'scene'>>('head');
    if (!head) throw new Error('The file has not arrived.');
    return {
      ...head,
      scene: { ...head.scene, assets: list<MvrAsset>('assets'), nodes: list<MvrNode>('nodes') },
      showObjects: list<SceneObject>('showObjects'),
      fixtures: list<MvrFixture>('fixtures'),
      types: list<Personality>('types'),
    };
  }
}
