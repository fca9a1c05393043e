import { type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from 'react'
import type { PageSize } from '#core/pdf/PdfPage.tsx'
import { CommentComposer } from '#core/talk/CommentComposer.tsx'
import { cn } from '#core/ui/cn.ts'
import { clamp } from '#lib/number.ts'
import { type Place, placeOn, storedPlace } from '#lib/signing/places.ts'
import { type Annotation, useAgreementAnnotations } from '../../../records/annotations.ts'
import { useChosenTools } from './annotationTools.ts'

interface AnnotationLayerProps {
  documentId: string
  page: number
  size: PageSize
  /** The page that someone reads now. */
  onSeen?: (page: number) => void
}

const noteSize = 20
/** How far an arrow key moves the place that is to be marked. */
const step = 12

const boxBetween = (from: { x: number; y: number }, to: { x: number; y: number }): Place => ({
  x: Math.min(to.x, from.x),
  y: Math.min(to.y, from.y),
  width: Math.abs(to.x - from.x),
  height: Math.abs(to.y - from.y),
})
const px = ({ x, y, width, height }: Place) => ({ left: x, top: y, width, height })

/** The members' marks over a page. With a tool chosen, a press makes a new one. */
export function AnnotationLayer({ documentId, page, size, onSeen }: AnnotationLayerProps) {
  const { annotations, addAnnotation } = useAgreementAnnotations(documentId)
  const { tool, color } = useChosenTools()
  const layer = useRef<HTMLDivElement>(null)
  const start = useRef<{ x: number; y: number }>(undefined)
  const [drawn, setDrawn] = useState<Place>()
  const [note, setNote] = useState<Place>()
  /** Where the keyboard stands on the page. */
  const [cursor, setCursor] = useState<{ x: number; y: number }>()

  useEffect(() => {
    if (!onSeen || !layer.current) return
    const observer = new IntersectionObserver(
      ([entry]) => {
        if (entry?.isIntersecting) onSeen(page)
      },
      // A line across the middle of the window: one page at a time stands there.
      { rootMargin: '-50% 0px -50% 0px' },
    )
    observer.observe(layer.current)
    return () => observer.disconnect()
  }, [page, onSeen])

  const add = (place: Place, content: string | null = null) =>
    addAnnotation({
      document_id: documentId,
      annotation_type: tool ?? 'sticky_note',
      content,
      color,
      page_number: page,
      ...storedPlace(size, place),
    })
  const pointOf = (event: PointerEvent) => {
    const { left, top } = layer.current!.getBoundingClientRect()
    return { x: event.clientX - left, y: event.clientY - top }
  }
  const begin = (event: PointerEvent) => {
    if (!tool || event.target !== layer.current) return
    const point = pointOf(event)
    if (tool === 'sticky_note') setNote({ ...point, width: noteSize, height: noteSize })
    else {
      start.current = point
      layer.current.setPointerCapture(event.pointerId)
    }
  }
  const draw = (event: PointerEvent) => {
    if (!start.current) return
    setDrawn(boxBetween(start.current, pointOf(event)))
  }
  const end = () => {
    start.current = undefined
    setDrawn(undefined)
    // A press without a movement marks nothing.
    if (drawn && drawn.width > 4 && drawn.height > 4) void add(drawn)
  }

  /** Arrows move the place, Enter marks it; a highlight goes from one Enter to the next. */
  const steer = (event: KeyboardEvent) => {
    if (!tool || event.target !== layer.current) return
    const at = cursor ?? { x: size.width / 2, y: size.height / 3 }
    const length = event.shiftKey ? 5 * step : step
    const moves: Record<string, [number, number]> = {
      ArrowLeft: [-length, 0],
      ArrowRight: [length, 0],
      ArrowUp: [0, -length],
      ArrowDown: [0, length],
    }
    const move = moves[event.key]
    if (move) {
      const next = {
        x: clamp(at.x + move[0], 0, size.width),
        y: clamp(at.y + move[1], 0, size.height),
      }
      setCursor(next)
      if (start.current) setDrawn(boxBetween(start.current, next))
    } else if (event.key === 'Enter') {
      if (tool === 'sticky_note') setNote({ ...at, width: noteSize, height: noteSize })
      else if (start.current) end()
      else start.current = at
    } else if (event.key === 'Escape' && start.current) {
      start.current = undefined
      setDrawn(undefined)
    } else return
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: with a tool chosen it is an application of its own.
    <div
      ref={layer}
      {...(tool && {
        role: 'application',
        tabIndex: 0,
        'aria-label': `Page ${page}. Choose a place with the arrow keys, and press Enter to mark it.`,
      })}
      onKeyDown={steer}
      onFocus={({ target }) => {
        if (target === layer.current && tool && target.matches(':focus-visible')) {
          setCursor({ x: size.width / 2, y: size.height / 3 })
        }
      }}
      onBlur={() => setCursor(undefined)}
      onPointerDown={begin}
      onPointerMove={draw}
      onPointerUp={end}
      onPointerCancel={end}
      className={cn(
        'absolute inset-0',
        tool ? 'cursor-crosshair touch-none' : 'pointer-events-none',
      )}
    >
      {annotations
        .filter(({ page_number }) => page_number === page)
        .map((annotation) => (
          <Mark key={annotation.id} annotation={annotation} size={size} />
        ))}
      {drawn && <div className="absolute opacity-40" style={{ ...px(drawn), background: color }} />}
      {cursor && (
        <span
          aria-hidden
          className="pointer-events-none absolute size-4 -translate-1/2 rounded-full border-2 border-primary"
          style={{ left: cursor.x, top: cursor.y }}
        />
      )}
      {note && tool && (
        <div
          className="absolute z-10 w-64 max-w-full rounded-lg border bg-popover p-2 shadow-popover"
          style={{ left: Math.max(0, Math.min(note.x, size.width - 256)), top: note.y }}
        >
          <CommentComposer
            autoFocus
            placeholder="Write a note…"
            onCancel={() => setNote(undefined)}
            onSubmit={async (text) => {
              await add(note, text)
              setNote(undefined)
            }}
          />
        </div>
      )}
    </div>
  )
}

function Mark({ annotation, size }: { annotation: Annotation; size: PageSize }) {
  const { annotation_type, content, color } = annotation
  const place = px(placeOn(size, annotation))
  if (annotation_type !== 'sticky_note') {
    return <div className="absolute opacity-35" style={{ ...place, background: color }} />
  }
  return (
    <div
      role="note"
      title={content ?? ''}
      aria-label={content ?? 'Note'}
      className="pointer-events-auto absolute rounded-sm rounded-br-none border border-black/20 shadow-raised"
      style={{ ...place, width: noteSize, height: noteSize, background: color }}
    />
  )
}
