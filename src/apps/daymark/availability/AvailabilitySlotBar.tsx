import { type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import type { AvailabilitySlot } from '#lib/booking/freeTimes.ts'
import { dayWindow, dragSlot, type SlotPart, shareOf } from './slots.ts'

interface AvailabilitySlotBarProps {
  slot: AvailabilitySlot
  /** The row of the day, whose width is the whole window. */
  containerRef: RefObject<HTMLElement | null>
  write: (time: string) => string
  onUpdate: (slot: AvailabilitySlot) => void
  onRemove: () => void
}

const length = dayWindow.end - dayWindow.start

/** Hours as a bar: dragged along the day, pulled at its ends, or moved with the arrows. */
export function AvailabilitySlotBar({
  slot,
  containerRef,
  write,
  onUpdate,
  onRemove,
}: AvailabilitySlotBarProps) {
  const [dragged, setDragged] = useState<AvailabilitySlot>()
  const end = useRef<() => void>(undefined)
  useEffect(() => () => end.current?.(), [])
  const shown = dragged ?? slot

  const press = (part: SlotPart) => (event: PointerEvent) => {
    event.stopPropagation()
    event.preventDefault()
    const from = event.clientX
    const width = containerRef.current?.getBoundingClientRect().width || 1
    let next = slot
    setDragged(slot)
    const move = ({ clientX }: globalThis.PointerEvent) => {
      next = dragSlot(slot, part, ((clientX - from) / width) * length)
      setDragged(next)
    }
    const stop = () => {
      removeEventListener('pointermove', move)
      removeEventListener('pointerup', drop)
      removeEventListener('pointercancel', stop)
      setDragged(undefined)
      end.current = undefined
    }
    const drop = () => {
      stop()
      if (next.start !== slot.start || next.end !== slot.end) onUpdate(next)
    }
    addEventListener('pointermove', move)
    addEventListener('pointerup', drop)
    addEventListener('pointercancel', stop)
    end.current = stop
  }
  const handle = 'absolute inset-y-0 w-2 cursor-ew-resize touch-none'
  const text = `${write(shown.start)} – ${write(shown.end)}`
  return (
    <button
      type="button"
      aria-label={`${text}. Arrows move it, with Shift its end; Delete removes it.`}
      onPointerDown={press('whole')}
      onClick={(event) => event.stopPropagation()}
      onKeyDown={({ key, shiftKey }) => {
        const by = { ArrowLeft: -dayWindow.step, ArrowRight: dayWindow.step }[key]
        if (by) onUpdate(dragSlot(slot, shiftKey ? 'end' : 'whole', by))
        if (key === 'Delete' || key === 'Backspace') onRemove()
      }}
      style={{ left: `${shareOf(shown.start)}%`, right: `${100 - shareOf(shown.end)}%` }}
      className={cn(
        'absolute inset-y-1 cursor-grab touch-none select-none overflow-hidden rounded-sm bg-primary-fill px-2 text-center text-white text-xs',
        dragged && 'z-10 cursor-grabbing shadow-raised',
      )}
    >
      <span className="truncate">{text}</span>
      <span aria-hidden onPointerDown={press('start')} className={cn(handle, 'left-0')} />
      <span aria-hidden onPointerDown={press('end')} className={cn(handle, 'right-0')} />
    </button>
  )
}
