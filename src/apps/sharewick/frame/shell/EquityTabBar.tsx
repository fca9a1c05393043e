import type { LucideIcon } from 'lucide-react'
import { MotionConfig, motion } from 'motion/react'
import { useEffect, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'

interface EquityTabBarProps {
  /** The key of the view in front. */
  view: string
  onViewChange: (key: string) => void
  tabs: readonly { key: string; label: string; icon: LucideIcon }[]
}

/** Out of view for less than this counts as fully in view. */
const margin = 8

/** The top-level views in one row, for when the sidebar is hidden. */
export function EquityTabBar({ view, onViewChange, tabs }: EquityTabBarProps) {
  const track = useRef<HTMLDivElement>(null)
  const [more, setMore] = useState({ left: false, right: false })

  useEffect(() => {
    const element = track.current
    if (!element) return
    const measure = () => {
      const { scrollLeft, scrollWidth, clientWidth } = element
      setMore({
        left: scrollLeft > margin,
        right: scrollLeft < scrollWidth - clientWidth - margin,
      })
    }
    measure()
    element.addEventListener('scroll', measure, { passive: true })
    const sizes = new ResizeObserver(measure)
    sizes.observe(element)
    return () => {
      element.removeEventListener('scroll', measure)
      sizes.disconnect()
    }
  }, [])

  useEffect(() => {
    const button = track.current?.querySelector<HTMLElement>(`[data-tab="${view}"]`)
    if (!button) return
    track.current?.scrollTo({ left: Math.max(0, button.offsetLeft - 40), behavior: 'smooth' })
  }, [view])

  const fadeClass =
    'pointer-events-none absolute inset-y-0 w-10 from-card to-transparent transition-opacity'
  return (
    <MotionConfig reducedMotion="user">
      <nav aria-label="Sections" className="relative shrink-0 border-b bg-card">
        <div
          ref={track}
          data-tour="tab-bar"
          className="sharewick-tab-track relative flex gap-0.5 overflow-x-auto px-3 py-1.5 [scrollbar-width:none]"
        >
          {tabs.map(({ key, label, icon: Icon }) => {
            const isCurrent = key === view
            return (
              <button
                key={key}
                type="button"
                data-tab={key}
                data-tour={`tab-${key}`}
                aria-label={label}
                aria-current={isCurrent ? 'page' : undefined}
                onClick={() => onViewChange(key)}
                className={cn(
                  'relative flex h-7 shrink-0 items-center gap-1.5 rounded-md px-2.5 text-muted-foreground transition-colors hover:text-foreground focus-visible:-outline-offset-2',
                  isCurrent && 'font-semibold text-foreground',
                )}
              >
                {isCurrent && (
                  <motion.span
                    layoutId="sharewick-tab-indicator"
                    transition={{ type: 'spring', stiffness: 400, damping: 30 }}
                    className="sharewick-tab-indicator absolute inset-0 rounded-md bg-accent"
                  />
                )}
                <Icon aria-hidden className="relative size-4" />
                <span className="relative whitespace-nowrap max-sm:hidden">{label}</span>
              </button>
            )
          })}
        </div>
        <span
          aria-hidden
          className={cn(fadeClass, 'left-0 bg-linear-to-r', !more.left && 'opacity-0')}
        />
        <span
          aria-hidden
          className={cn(fadeClass, 'right-0 bg-linear-to-l', !more.right && 'opacity-0')}
        />
      </nav>
    </MotionConfig>
  )
}
