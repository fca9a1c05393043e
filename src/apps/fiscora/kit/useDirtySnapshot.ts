import { useEffect, useState } from 'react'

/** Values that load right after something opened are no edits. */
const settling = 60

/** Whether a value was edited since the reset key last changed. */
export function useDirtySnapshot(value: unknown, resetKey: unknown): boolean {
  const text = JSON.stringify(value)
  const [baseline, setBaseline] = useState({ resetKey, text, isSettled: false })

  const isNew = baseline.resetKey !== resetKey
  if (isNew || (!baseline.isSettled && baseline.text !== text)) {
    setBaseline({ resetKey, text, isSettled: false })
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: the time runs anew for each reset key.
  useEffect(() => {
    const timer = setTimeout(
      () => setBaseline((current) => ({ ...current, isSettled: true })),
      settling,
    )
    return () => clearTimeout(timer)
  }, [resetKey])

  return !isNew && baseline.isSettled && baseline.text !== text
}
