/** What the worker does beside its answers, so that a life goes on only once it has come to rest. */
export class Idle {
  private running: number = 0;

  /** Of a step that nobody waits for, as `shared/quietly.ts`. */
  readonly quietly = (step: () => unknown): void => {
    this.during(async () => step()).catch(() => undefined);
  };

  async during<T>(step: () => Promise<T>): Promise<T> {
    this.running++;
    try {
      return await step();
    } finally {
      this.running--;
    }
  }

  async rest(): Promise<void> {
    for (let calm = 0; calm < 3; calm = this.running ? 0 : calm + 1) await new Promise(setImmediate);
  }
}
