import { useEffect, useState } from 'react'

/** A number that grows by one at each interval, so that whoever reads it is drawn anew. */
export function useTicker(interval = 5000): number {
  const [tick, setTick] = useState(0)
  useEffect(() => {
    const timer = setInterval(() => setTick((count) => count + 1), interval)
    return () => clearInterval(timer)
  }, [interval])
  return tick
}
