import { queryClient } from './queries.ts'

const pause = 200

/**
 * Runs something once the screen has its answers and nothing else to do. A page that waits for them counts as idle, and a
 * hundred files that are brought ahead of time would hold them up.
 */
export function whenAnswered(work: () => void): void {
  const look = () => {
    if (queryClient.isFetching() > 0) setTimeout(look, pause)
    else (globalThis.requestIdleCallback ?? setTimeout)(work)
  }
  // The screen asks for its data as it is drawn.
  setTimeout(look, pause)
}
