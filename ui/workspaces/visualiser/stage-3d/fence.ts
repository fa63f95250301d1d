import type { WebGPURenderer } from 'three/webgpu';

/** The parts of both ways of drawing that tell when work is done. */
interface Device {
  queue: { onSubmittedWorkDone(): Promise<void> };
}

/**
 * Knows when the graphics card has drawn what it was told. Telling it more before that would only pile up, and in the end
 * the whole page waits for it.
 */
export class Fence {
  private sync?: WebGLSync | null;
  private isWaiting = false;

  /** `lost` is called when the card will never be done. */
  constructor(
    private readonly renderer: WebGPURenderer,
    private readonly lost: () => void,
  ) {}

  set(): void {
    const { device } = this.renderer.backend as { device?: Device };
    const context = this.context;
    if (context) {
      this.sync = context.fenceSync(context.SYNC_GPU_COMMANDS_COMPLETE, 0);
      context.flush();
    } else if (device) {
      this.isWaiting = true;
      const end = () => {
        this.isWaiting = false;
      };
      device.queue.onSubmittedWorkDone().then(end, () => {
        end();
        this.lost();
      });
    }
  }

  /** Looks now and then. */
  async passed(): Promise<void> {
    while (!this.isPassed) await new Promise((resolve) => setTimeout(resolve, 10));
  }

  get isPassed(): boolean {
    const { context, sync } = this;
    if (!context || !sync) return !this.isWaiting;
    if (context.getSyncParameter(sync, context.SYNC_STATUS) !== context.SIGNALED && !context.isContextLost())
      return false;
    context.deleteSync(sync);
    this.sync = undefined;
    return true;
  }

  private get context(): WebGL2RenderingContext | undefined {
    const context: unknown = this.renderer.getContext();
    return context instanceof WebGL2RenderingContext ? context : undefined;
  }
}
