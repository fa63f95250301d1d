import { buffersOf, createStageTable, type StageTableOrder } from '../domain/visualiser/stage-tables';

addEventListener('message', ({ data: order }: MessageEvent<StageTableOrder>) => {
  const table = createStageTable(order);
  postMessage(table, { transfer: buffersOf(table) as ArrayBuffer[] });
});
