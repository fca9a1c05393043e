/** How much work counts, in milliseconds: what was long ago says nothing of now. */
const recent = 1000

/**
 * How slow this thread is at the moment, since other programs have the processor: 1 where it has one to itself. What
 * counts seconds would otherwise refuse on a busy machine what takes a moment on an idle one.
 */
export function openPace() {
  let [time, work] = [recent, recent]
  return {
    async during<T>(run: () => Promise<T>): Promise<T> {
      const [began, before] = [performance.now(), process.threadCpuUsage()]
      try {
        return await run()
      } finally {
        const { user, system } = process.threadCpuUsage(before)
        time += performance.now() - began
        work += (user + system) / 1000
        const kept = Math.min(1, recent / work)
        time *= kept
        work *= kept
      }
    },
    now: () => Math.min(Math.max(1, time / work), 20),
  }
}
