interface Race {
  rounds: number;
  floor(): unknown;
  work(): unknown;
  /** Not timed. */
  beforeEach?(): Promise<void>;
}

/**
 * How many times as long as the floor the work takes: the best of both, in turns, so that a busy machine slows both.
 */
export async function ratioToFloor({ rounds, floor, work, beforeEach }: Race): Promise<number> {
  let floorTime = Infinity;
  let workTime = Infinity;
  for (let round = 0; round < rounds; round++) {
    await beforeEach?.();
    floorTime = Math.min(floorTime, await timed(floor));
    workTime = Math.min(workTime, await timed(work));
  }
  return workTime / floorTime;
}

async function timed(work: () => unknown): Promise<number> {
  // In the tests' environment `performance.now` counts whole milliseconds.
  const started = process.hrtime.bigint();
  await work();
  return Number(process.hrtime.bigint() - started);
}
