import { useEffect, useState } from 'react'

/** The time in milliseconds, new each half minute: for ages, and for what wakes by itself. */
export function useNow(): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 30_000)
    return () => clearInterval(timer)
  }, [])
  return now
}
