type SerialChain = <T>(task: () => Promise<T> | T) => Promise<T>;

/** Runs tasks one after another in the order they were given; a failed one doesn't stop the next. */
export function createSerialChain(): SerialChain {
  let tail: Promise<unknown> = Promise.resolve();
  return (task) => {
    const result = tail.then(task);
    tail = result.catch(() => undefined);
    return result;
  };
}
