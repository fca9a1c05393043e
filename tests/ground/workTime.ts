/**
 * How long this process has worked, in milliseconds. For tests that something stays fast: what else a busy
 * machine does meanwhile doesn't count.
 */
export function workTime(): number {
  const { user, system } = process.cpuUsage()
  return (user + system) / 1000
}
