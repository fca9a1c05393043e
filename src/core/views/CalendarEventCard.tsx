import { PreviewCard } from '@base-ui/react/preview-card'
import { GripVertical } from 'lucide-react'
import type { PointerEvent } from 'react'
import { cn } from '#core/ui/cn.ts'
import type { ClickKeys, MenuAnchor } from './Board.tsx'
import { pointOf } from './BoardColumnView.tsx'
import type { Span } from './spans.ts'

export interface CalendarItem extends Span {
  id: string
  title: string
  /** A colour of CSS; the theme's accent where there is none. */
  color?: string
  /** "9:30 AM", where the event has a time. */
  time?: string
  isSelected?: boolean
  /** Drawn in its full colour, with its title alone in white on one line. */
  isFilled?: boolean
  /** Where it lies in several weeks, its title stands in each, and not only where it begins. */
  isNamedEachWeek?: boolean
}

/** What every event of a calendar can do. */
export interface EventLook {
  onOpen: (id: string, keys?: ClickKeys) => void
  onMenu?: (id: string, anchor: MenuAnchor) => void
  onPress?: (event: PointerEvent, item: CalendarItem) => void
  /** The card that opens beside it while the pointer rests on it. */
  preview?: ReturnType<typeof PreviewCard.createHandle<string>>
}

export const tintOf = (color: string | undefined, share = 18) =>
  `color-mix(in oklab, ${color ?? 'var(--primary)'} ${share}%, var(--card))`

/** An event's full colour; one that is too light for white letters is darkened as far as they need. */
export const fillOf = (color = 'var(--primary)') => `oklch(from ${color} min(l, 0.55) c h)`

/** In the days of a phone's month no word has room: the colour is left, and the name for screen readers. */
const wordsClass = '@max-[4.5rem]:sr-only'

/** An event's colour, time and title. */
export function EventFace({ item, hasFullTitle }: { item: CalendarItem; hasFullTitle?: boolean }) {
  if (item.isFilled) {
    return (
      <span
        style={{ background: fillOf(item.color) }}
        className={cn(
          '@container min-h-5 max-sm:min-h-6 w-full min-w-0 rounded-sm px-1.5 py-0.5 text-left text-white text-xs',
          hasFullTitle ? 'break-words' : 'truncate',
          item.isSelected && 'ring-2 ring-primary ring-offset-1 ring-offset-card',
        )}
      >
        <span className={wordsClass}>{item.title}</span>
      </span>
    )
  }
  return (
    <span
      style={{ background: tintOf(item.color) }}
      className={cn(
        '@container flex min-h-5 max-sm:min-h-6 w-full min-w-0 overflow-hidden rounded-sm text-left text-xs',
        item.isSelected && 'ring-2 ring-primary',
      )}
    >
      <span
        aria-hidden
        style={{ background: item.color ?? 'var(--primary)' }}
        className="w-0.75 shrink-0"
      />
      <span className={cn('min-w-0 flex-1 px-1.5 py-0.5', wordsClass)}>
        {item.time && <span className="block text-muted-foreground text-2xs">{item.time}</span>}
        <span className={cn('break-words', hasFullTitle ? 'block' : 'line-clamp-2')}>
          {item.title}
        </span>
      </span>
    </span>
  )
}

interface CalendarEventCardProps extends EventLook {
  item: CalendarItem
  hasFullTitle?: boolean
  isDragged?: boolean
}

/** An event within its day. */
export function CalendarEventCard({
  item,
  hasFullTitle,
  isDragged,
  ...look
}: CalendarEventCardProps) {
  return (
    <EventButton
      {...look}
      item={item}
      className={cn('group/event relative w-full rounded-sm', isDragged && 'opacity-40')}
    >
      <EventFace item={item} hasFullTitle={hasFullTitle} />
      {look.onPress && (
        <GripVertical
          aria-hidden
          className="absolute top-1 right-0 size-3 text-muted-foreground opacity-0 group-hover/event:opacity-100"
        />
      )}
    </EventButton>
  )
}

interface EventButtonProps extends EventLook {
  item: CalendarItem
  className?: string
  children: React.ReactNode
}

/** Opens an event, and offers its menu and its preview. */
export function EventButton({
  item,
  onOpen,
  onMenu,
  onPress,
  preview,
  className,
  children,
}: EventButtonProps) {
  const button = (
    <button
      type="button"
      data-event={item.id}
      aria-label={item.time ? `${item.time} ${item.title}` : item.title}
      onPointerDown={(event) => onPress?.(event, item)}
      onClick={(event) => onOpen(item.id, event)}
      onContextMenu={(event) => {
        if (!onMenu) return
        event.preventDefault()
        onMenu(item.id, pointOf(event))
      }}
      className={cn('flex min-w-0 cursor-default select-none', className)}
    >
      {children}
    </button>
  )
  if (!preview) return button
  return (
    <PreviewCard.Trigger
      handle={preview}
      payload={item.id}
      delay={400}
      closeDelay={100}
      render={button}
    />
  )
}
