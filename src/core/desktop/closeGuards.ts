/** Answers whether the window may close; it may ask the user first. */
type CloseGuard = () => Promise<boolean>

const guards = new Set<CloseGuard>()

/** Has the window's Close ask first, as long as there is something to lose. Returns how to withdraw it. */
export function guardClose(guard: CloseGuard): () => void {
  guards.add(guard)
  return () => {
    guards.delete(guard)
  }
}

/** Asks one after the other, until one says no. */
export async function mayClose(): Promise<boolean> {
  for (const guard of guards) if (!(await guard())) return false
  return true
}
