import { answerRigDrawingRequest, type RigDrawingRequest } from '../domain/rig-drawings/messages';

addEventListener('message', ({ data }: MessageEvent<RigDrawingRequest>) =>
  answerRigDrawingRequest(data, (reply) => postMessage(reply)),
);
