/** A value that is worked out when it is first asked for, such as a file that most views never download. */
export function onDemand<T>(build: () => T): () => T {
  let built: { value: T } | undefined;
  return () => {
    built ??= { value: build() };
    return built.value;
  };
}
