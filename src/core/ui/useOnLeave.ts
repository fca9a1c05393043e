import { useEffect, useRef } from 'react'

/** Finishes what someone is in the middle of when the screen or the window closes. */
export function useOnLeave(finish: () => void): void {
  const latest = useRef(finish)
  latest.current = finish
  useEffect(() => {
    const leave = () => latest.current()
    window.addEventListener('pagehide', leave)
    return () => {
      window.removeEventListener('pagehide', leave)
      leave()
    }
  }, [])
}
