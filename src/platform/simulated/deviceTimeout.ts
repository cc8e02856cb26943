type Start = (work: () => void, ms: number) => ReturnType<typeof setTimeout>;

/** A timer of the device itself. Tests let those of the application stand still, and this one go on. */
export const deviceTimeout: Start = (work, ms) => {
  const { setTimeout } = globalThis as { setTimeout: Start & { ofDevice?: Start } };
  return (setTimeout.ofDevice ?? setTimeout)(work, ms);
};
