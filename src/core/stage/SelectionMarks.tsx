import { type ReactNode, useSyncExternalStore } from 'react'
import { flushSync } from 'react-dom'
import { type Box, boundsOf, middleOf, turned } from '#lib/shapes/box.ts'
import { computeResize, type Handle, handles, heldInPlace, turnedBy } from '#lib/shapes/resize.ts'
import { useShown } from './live.ts'
import type { StageControl, StageElement } from './stage.ts'
import { useValue } from './value.ts'

interface MarksProps<E extends StageElement> {
  stage: StageControl<E>
  /** An element that is being written in needs no handles. */
  editedId?: string
  /** Stands at the selection, in units of the board. */
  children?: (box: Box) => ReactNode
}

/** What shows a selection, and the handles by which one element is resized and turned. */
export function SelectionMarks<E extends StageElement>({
  stage,
  editedId,
  children,
}: MarksProps<E>) {
  const selected = useValue(stage.selected)
  const hovered = useValue(stage.hovered)
  const { mayEdit, isLocked, tool } = stage.options()
  const elements = stage.selection()
  const under = hovered && !selected.has(hovered) && !tool ? stage.element(hovered) : undefined
  const [first, ...others] = elements
  // With a tool in hand people draw, also where the handles and buttons of the last element would be.
  const bar = tool ? undefined : children
  return (
    <>
      {under && <Outline stage={stage} element={under} className="opacity-40" />}
      {first && others.length > 0 && (
        <ManyMarks stage={stage} elements={elements}>
          {bar}
        </ManyMarks>
      )}
      {first && others.length === 0 && (
        <OneMark
          key={first.id}
          stage={stage}
          element={first}
          canChange={mayEdit && !tool && !isLocked?.(first) && first.id !== editedId}
        >
          {bar}
        </OneMark>
      )}
    </>
  )
}

interface OutlineProps<E extends StageElement> {
  stage: StageControl<E>
  element: E
  className?: string
  children?: ReactNode
}

/** A frame around an element, which turns with it. */
export function Outline<E extends StageElement>({
  stage,
  element,
  className = '',
  children,
}: OutlineProps<E>) {
  const { x, y, width, height, rotation } = useShown(stage.live, element)
  return (
    <div
      className={`hover-outline absolute outline outline-primary ${className}`}
      style={{
        left: x,
        top: y,
        width,
        height,
        rotate: rotation ? `${rotation}deg` : undefined,
        outlineWidth: 'calc(var(--px) * 1.5)',
        outlineOffset: 'var(--px)',
      }}
    >
      {children}
    </div>
  )
}

const cursors: Record<Handle, string> = {
  nw: 'nwse-resize',
  se: 'nwse-resize',
  ne: 'nesw-resize',
  sw: 'nesw-resize',
  n: 'ns-resize',
  s: 'ns-resize',
  w: 'ew-resize',
  e: 'ew-resize',
}
const reach = 10

/** Where a handle stands: on its side or corner, and further out where little of the element would be left to press. */
function placeOf(handle: Handle, { width, height }: Box) {
  const out = (size: number) => `max(0px, ${reach} * var(--px) - ${size / 4}px)`
  const along = (size: number, [start, end]: string) =>
    handle.includes(start!)
      ? (['0%', `calc(-50% - ${out(size)})`] as const)
      : handle.includes(end!)
        ? (['100%', `calc(-50% + ${out(size)})`] as const)
        : (['50%', '-50%'] as const)
  const [[left, x], [top, y]] = [along(width, 'we'), along(height, 'ns')]
  return { left, top, translate: `${x} ${y}` }
}

/** Follows the pointer from a press on a mark to its release; Escape takes it back. */
export function followMark(
  press: React.PointerEvent,
  move: (event: PointerEvent) => void,
  end: () => void,
  cancel: () => void,
): void {
  press.stopPropagation()
  press.preventDefault()
  const stop = () => {
    removeEventListener('pointermove', move)
    removeEventListener('pointerup', up)
    removeEventListener('pointercancel', away)
    removeEventListener('keydown', key, true)
  }
  const up = () => {
    stop()
    end()
  }
  const away = () => {
    stop()
    cancel()
  }
  const key = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    away()
  }
  addEventListener('pointermove', move)
  addEventListener('pointerup', up)
  addEventListener('pointercancel', away)
  addEventListener('keydown', key, true)
}

interface OneMarkProps<E extends StageElement> {
  stage: StageControl<E>
  element: E
  canChange: boolean
  children?: (box: Box) => ReactNode
}

function OneMark<E extends StageElement>({ stage, element, canChange, children }: OneMarkProps<E>) {
  const shown = useShown(stage.live, element)
  return (
    <>
      <Outline stage={stage} element={element}>
        {canChange && (
          <>
            {handles.map((handle) => (
              <div
                key={handle}
                data-resize-handle={handle}
                className="resize-handle pointer-events-auto absolute grid place-items-center"
                style={{
                  ...placeOf(handle, shown),
                  cursor: cursors[handle],
                  width: 2 * reach,
                  height: 2 * reach,
                  scale: 'calc(var(--px) / 1px)',
                }}
                onPointerDown={(event) => resize(stage, element, handle, event)}
              >
                <span className="size-2.5 rounded-[3px] border-[1.5px] border-primary bg-background" />
              </div>
            ))}
            <TurnKnob stage={stage} element={element} />
          </>
        )}
      </Outline>
      {children?.(shown)}
    </>
  )
}

function resize<E extends StageElement>(
  stage: StageControl<E>,
  element: E,
  handle: Handle,
  press: React.PointerEvent,
) {
  const { resize: rule = computeResize, keepsAspect, resized } = stage.options()
  const { zoom } = stage.view.get()
  const { x, y, width, height, rotation = 0 } = element
  const [startX, startY] = [press.clientX, press.clientY]
  const except = new Set([element.id])
  let patch: Partial<E> | undefined
  const move = (event: PointerEvent) => {
    const pulled = { x: (event.clientX - startX) / zoom, y: (event.clientY - startY) / zoom }
    // Along the element's own sides, however it is turned.
    const by = turned(pulled, { x: 0, y: 0 }, -rotation)
    const isHeld = keepsAspect?.(element, event) ?? event.shiftKey
    let box = rule(handle, x, y, width, height, by.x, by.y, isHeld)
    if (rotation) box = heldInPlace(handle, element, box)
    else if (!isHeld && !event.ctrlKey && !event.metaKey) {
      const snapped = stage.snapped(box, except)
      box = pulledTo(handle, box, snapped)
      stage.guides.set(snapped.guides)
    }
    patch = { ...box, ...resized?.(element, box) } as Partial<E>
    stage.live.patch(new Map([[element.id, patch]]))
  }
  const cancel = () => {
    stage.guides.set([])
    stage.live.clear()
  }
  const end = () => {
    stage.guides.set([])
    const changed = new Map(patch ? [[element.id, patch as Record<string, unknown>]] : [])
    flushSync(() => stage.change(changed))
  }
  followMark(press, move, end, cancel)
}

/** Only the sides that are pulled go where a box was drawn to. */
function pulledTo(handle: Handle, box: Box, to: { x: number; y: number }): Box {
  const [dx, dy] = [to.x - box.x, to.y - box.y]
  const [isWest, isNorth] = [handle.includes('w'), handle.includes('n')]
  return {
    x: isWest ? to.x : box.x,
    y: isNorth ? to.y : box.y,
    width: box.width + (isWest ? -dx : handle.includes('e') ? dx : 0),
    height: box.height + (isNorth ? -dy : handle.includes('s') ? dy : 0),
  }
}

function TurnKnob<E extends StageElement>({
  stage,
  element,
}: {
  stage: StageControl<E>
  element: E
}) {
  const { id, rotation: start = 0 } = element
  const turnTo = (rotation: number) => stage.change(new Map([[id, { rotation }]]))
  const press = (event: React.PointerEvent) => {
    const frame = event.currentTarget.parentElement!.getBoundingClientRect()
    const center = middleOf(frame)
    const angleOf = ({ clientX, clientY }: { clientX: number; clientY: number }) =>
      (Math.atan2(clientY - center.y, clientX - center.x) * 180) / Math.PI
    const began = angleOf(event)
    let rotation: number | undefined
    followMark(
      event,
      (now) => {
        rotation = turnedBy(start, angleOf(now) - began, now.shiftKey ? 15 : 0)
        stage.live.patch(new Map([[id, { rotation }]]))
      },
      () => {
        if (rotation !== undefined) flushSync(() => turnTo(rotation!))
      },
      stage.live.clear,
    )
  }
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label="Rotate"
      className="selection-handle pointer-events-auto absolute top-0 left-1/2 flex size-5 cursor-grab items-center justify-center"
      title="Drag to rotate (Shift: 15° snap, Double-click: reset)"
      style={{ translate: '-50% calc(-50% - 22 * var(--px))', scale: 'calc(var(--px) / 1px)' }}
      onPointerDown={press}
      onDoubleClick={(event) => {
        event.stopPropagation()
        if (start) turnTo(0)
      }}
    >
      <span className="absolute top-4 h-3 w-px bg-primary" />
      <span className="size-3 rounded-full border-[1.5px] border-primary bg-background" />
    </button>
  )
}

/** As many as are outlined one by one; of more the common frame tells. */
const mostOutlined = 100

interface ManyMarksProps<E extends StageElement> {
  stage: StageControl<E>
  elements: readonly E[]
  children?: (box: Box) => ReactNode
}

function ManyMarks<E extends StageElement>({ stage, elements, children }: ManyMarksProps<E>) {
  const { live } = stage
  useSyncExternalStore(live.subscribe, () => live.dragged())
  const box = boundsOf(elements.map(live.shown))!
  const { x, y, width, height } = box
  const label =
    'absolute whitespace-nowrap rounded bg-primary px-1 text-2xs text-primary-foreground tabular-nums'
  const small = { scale: 'calc(var(--px) / 1px)' }
  return (
    <>
      {elements.length <= mostOutlined &&
        elements.map((element) => (
          <Outline key={element.id} stage={stage} element={element} className="opacity-60" />
        ))}
      <div
        className="absolute border-primary border-dashed opacity-50"
        style={{
          left: x - 1,
          top: y - 1,
          width: width + 2,
          height: height + 2,
          borderWidth: 'var(--px)',
        }}
      />
      <span
        className={label}
        style={{
          ...small,
          left: x + width / 2,
          top: y,
          translate: '-50% calc(-50% - 12 * var(--px))',
        }}
      >
        {Math.round(width)}
      </span>
      <span
        className={label}
        style={{
          ...small,
          left: x + width,
          top: y + height / 2,
          translate: 'calc(-50% + 20 * var(--px)) -50%',
        }}
      >
        {Math.round(height)}
      </span>
      <span
        className={label}
        style={{
          ...small,
          left: x + width / 2,
          top: y + height,
          translate: '-50% calc(-50% + 12 * var(--px))',
        }}
      >
        {elements.length} elements
      </span>
      {children?.(box)}
    </>
  )
}
