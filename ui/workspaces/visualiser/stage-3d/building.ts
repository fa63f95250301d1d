import type { WebGPURenderer } from 'three/webgpu';

let last: Promise<unknown> = Promise.resolve();

/** Views that open together would hold up the whole page: each one begins when the one before it has all it needs. */
export function inTurn(build: () => Promise<unknown>): Promise<unknown> {
  const built = last.then(build);
  last = built.catch(() => {});
  return built;
}

const completionStatus = 0x91b1;

/** The part of the compatible way of drawing that builds shaders. */
interface Builder {
  /** Browsers that can say whether a shader is built have this. */
  parallel?: object | null;
  get(pipeline: object): { programGPU?: WebGLProgram };
  _completeCompile(renderObject: object, pipeline: object): void;
}

/** Has shaders built while the page, and with it the light, goes on. */
export function buildInBackground(renderer: WebGPURenderer, context: WebGL2RenderingContext): void {
  const builder = renderer.backend as unknown as Builder;
  const complete = builder._completeCompile.bind(builder);
  builder._completeCompile = (renderObject, pipeline) => {
    // What it was for may have left the stage meanwhile.
    if (builder.get(pipeline).programGPU) complete(renderObject, pipeline);
  };
  if (!builder.parallel) {
    builder.parallel = { COMPLETION_STATUS_KHR: completionStatus };
    answerByFence(context);
  }
}

/** Whoever asks such a browser for a shader waits for it. Here a fence behind all that is being built answers instead. */
function answerByFence(context: WebGL2RenderingContext): void {
  const begun = new WeakSet<WebGLProgram>();
  const ask = context.getProgramParameter.bind(context);
  let fence: WebGLSync | null = null;
  context.getProgramParameter = (program: WebGLProgram, parameter: number) => {
    if (parameter !== completionStatus) return ask(program, parameter);
    if (!begun.has(program)) {
      begun.add(program);
      // Has it built now, and nobody waits for the answer.
      context.validateProgram(program);
      context.deleteSync(fence);
      fence = context.fenceSync(context.SYNC_GPU_COMMANDS_COMPLETE, 0);
      context.flush();
      return false;
    }
    return (
      !fence || context.isContextLost() || context.getSyncParameter(fence, context.SYNC_STATUS) === context.SIGNALED
    );
  };
}
