/** The middle time of many runs, in milliseconds, after a few to warm up. */
export async function medianTime(run: () => unknown, runs = 50): Promise<number> {
  const times: number[] = []
  for (let i = -5; i < runs; i += 1) {
    const start = performance.now()
    await run()
    if (i >= 0) times.push(performance.now() - start)
  }
  return times.sort((a, b) => a - b)[Math.floor(runs / 2)] ?? 0
}
