/*
 * Lets a touch pull an area down and calls onRefresh if it went far enough. Touch listeners on the
 * area turn the finger's way into pull, which moves the area and sizes the sign above it. On
 * release the sign either vanishes or stays at a fixed height until the refresh ends. The area is
 * found by id, so it has to be in the document when the effects run.
 */
import { RefreshCw } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { clamp } from '#lib/number.ts'

interface PullToRefreshProps {
  /** The element that is pulled, with whatever scrolls in it. */
  areaId: string
  onRefresh: () => Promise<unknown>
  disabled?: boolean
  threshold?: number
  maxPull?: number
}

/** Whether everything around a touch stands at its top. */
function isAtTop(target: Element, area: Element): boolean {
  // Climbs from the touched element to just below the area; one scrolled element on the way is
  // enough to say no.
  for (let at: Element | null = target; at && at !== area; at = at.parentElement) {
    if (at.scrollTop > 0) return false
  }
  return true
}

/** On a touch screen, whoever pulls the content down reads it anew. */
export function PullToRefresh({
  areaId,
  onRefresh,
  disabled = false,
  threshold = 80,
  maxPull = 120,
}: PullToRefreshProps) {
  const [pull, setPull] = useState(0)
  const [isRefreshing, setRefreshing] = useState(false)
  // As an effect event it sees the newest onRefresh, threshold and isRefreshing without the
  // listeners being attached again.
  const release = useEffectEvent(async (reached: number) => {
    if (reached < threshold || isRefreshing) return setPull(0)
    setRefreshing(true)
    setPull(60)
    // A failed refresh is swallowed here so that the sign goes away all the same; telling the user
    // is up to onRefresh.
    await onRefresh().catch(() => undefined)
    setRefreshing(false)
    setPull(0)
  })

  useEffect(() => {
    const area = document.getElementById(areaId)
    // No listeners are attached during a refresh, so a second pull cannot start one on top of it.
    if (!area || disabled || isRefreshing) return
    let from: number | undefined
    // Kept beside the state because the end handler needs the latest distance at once, without
    // waiting for a render.
    let reached = 0
    const begin = ({ target, touches }: TouchEvent) => {
      reached = 0
      from = isAtTop(target as Element, area) ? touches[0]?.clientY : undefined
    }
    const move = (event: TouchEvent) => {
      if (from === undefined) return
      // Once something inside has scrolled, the gesture is given up until the next touch.
      // Otherwise the pull is half the finger's way: 160 pixels give 80, which meets the default
      // threshold, and from 240 on it stays at 120.
      if (!isAtTop(event.target as Element, area)) {
        from = undefined
        reached = 0
      } else reached = clamp(((event.touches[0]?.clientY ?? from) - from) * 0.5, 0, maxPull)
      // The touch would scroll the page as well.
      if (reached > 10) event.preventDefault()
      setPull(reached)
    }
    const end = () => {
      if (from !== undefined) void release(reached)
      from = undefined
    }
    area.addEventListener('touchstart', begin, { passive: true })
    // preventDefault has no effect in a passive listener, hence passive: false.
    area.addEventListener('touchmove', move, { passive: false })
    area.addEventListener('touchend', end)
    area.addEventListener('touchcancel', end)
    return () => {
      area.removeEventListener('touchstart', begin)
      area.removeEventListener('touchmove', move)
      area.removeEventListener('touchend', end)
      area.removeEventListener('touchcancel', end)
    }
  }, [areaId, disabled, isRefreshing, maxPull])

  useEffect(() => {
    const area = document.getElementById(areaId)
    if (!area) return
    area.style.translate = pull ? `0 ${pull}px` : ''
    // Clears the shift before each new value and on unmounting, so the area is not left displaced.
    return () => {
      area.style.translate = ''
    }
  }, [areaId, pull])

  if (pull === 0) return null
  // At a pull of 40 with the defaults the sign has half opacity, a scale of 0.75 and a turn of 120
  // degrees.
  const part = Math.min(1, pull / threshold)
  return (
    <div
      className="pointer-events-none fixed inset-x-0 top-11 z-10 flex items-center justify-center"
      style={{ height: pull }}
    >
      <span
        role="status"
        aria-label={isRefreshing ? 'Refreshing' : undefined}
        className={cn(
          'flex size-10 items-center justify-center rounded-full border text-primary',
          isRefreshing ? 'bg-primary-tint' : 'bg-card',
        )}
        style={isRefreshing ? undefined : { opacity: part, scale: 0.5 + part / 2 }}
      >
        <RefreshCw
          aria-hidden
          className={cn('size-4', isRefreshing && 'animate-spin')}
          style={isRefreshing ? undefined : { rotate: `${(pull / maxPull) * 360}deg` }}
        />
      </span>
    </div>
  )
}
