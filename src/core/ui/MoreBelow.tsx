import { useEffect, useRef } from 'react'
import { Spinner } from './Spinner.tsx'

/** Asks for more as soon as the end of a list comes into view. */
export function MoreBelow({ onSeen }: { onSeen: () => void }) {
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && onSeen(), {
      rootMargin: '200px',
    })
    if (place.current) observer.observe(place.current)
    return () => observer.disconnect()
  }, [onSeen])
  return (
    <div ref={place} className="grid h-8 place-items-center">
      <Spinner />
    </div>
  )
}
