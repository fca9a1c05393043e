import {
  type CSSProperties,
  memo,
  type ReactNode,
  useLayoutEffect,
  useMemo,
  useRef,
  useSyncExternalStore,
} from 'react'
import { cn } from '#core/ui/cn.ts'
import { around } from '#lib/shapes/box.ts'
import { Guides } from './Guides.tsx'
import { usePatched } from './live.ts'
import { type Drawn, StageCanvas } from './StageCanvas.tsx'
import type { StageControl, StageElement } from './stage.ts'
import { usePointer } from './usePointer.ts'
import { useStanding } from './useStanding.ts'
import { useValue } from './value.ts'

interface StageProps<E extends StageElement> {
  stage: StageControl<E>
  elements: readonly E[]
  /** Fills an element's box, from its values alone. The same function while these are. */
  draw: (element: E) => ReactNode
  /** Draws an element on a canvas, from its top left corner, where too many are seen to stand on the page. */
  paint?: (pen: CanvasRenderingContext2D, element: E, zoom: number) => void
  /** What a canvas draws besides, above the elements. */
  paintedAbove?: readonly Drawn[]
  /** In units of the board, below and above the elements. */
  below?: ReactNode
  above?: (isPainted: boolean) => ReactNode
  /** In units of the board, where `--px` is a pixel of the screen: handles, ports and other marks. */
  marks?: ReactNode
  /** In pixels of the stage. */
  children?: ReactNode
  label: string
  /** Dots so many units apart, which go along with the view. */
  grid?: number
  cursor?: string
  className?: string
  style?: CSSProperties
}

/** How long after its last move a view is drawn sharp again. */
const rest = 160

/**
 * The surface on which boards and slides stand. An app opens it over its elements, and stores what comes back:
 *
 *     const view = useStageView()
 *     const stage = useStage(view, { elements, mayEdit, onChange: (change) => list.change(change) })
 *     <Stage stage={stage} elements={elements} draw={(element) => <Shape element={element} />} label="Board"
 *       marks={<SelectionMarks stage={stage} />} />
 *
 * `stage` holds what tools and panels need (`stage.ts`); a `tool` in the options takes over what a press does. `useShown`
 * gives an element as it is in the middle of a gesture, for connectors and frames around it.
 */
export function Stage<E extends StageElement>({
  stage,
  elements,
  draw,
  paint,
  paintedAbove,
  below,
  above,
  marks,
  children,
  label,
  grid = 0,
  cursor,
  className,
  style,
}: StageProps<E>) {
  const box = useRef<HTMLDivElement>(null)
  const layers = useRef<HTMLDivElement[]>([])
  const { isSpaceHeld, isPanning } = usePointer(box, stage)
  const { standing, isPainted } = useStanding(stage, elements, Boolean(paint))
  const left = useValue(stage.left)
  const { view } = stage

  useLayoutEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const place = () => {
      const { x, y, zoom } = view.get()
      for (const layer of layers.current) {
        layer.style.transform = `translate(${x}px, ${y}px) scale(${zoom})`
        layer.style.willChange = 'transform'
      }
      layers.current[1]?.style.setProperty('--px', `${1 / zoom}px`)
      const ground = box.current!.style
      // Seen from afar, every other row of dots is enough.
      let step = grid * zoom
      while (step > 0 && step < 14) step *= 4
      ground.backgroundImage = grid ? 'radial-gradient(var(--border) 1px, transparent 1.2px)' : ''
      ground.backgroundSize = `${step}px ${step}px`
      ground.backgroundPosition = `${x - step / 2}px ${y - step / 2}px`
      clearTimeout(timer)
      timer = setTimeout(() => {
        for (const layer of layers.current) layer.style.willChange = ''
        // Elements hear of it only now: in each frame of a zoom it would take too long.
        layers.current[0]?.style.setProperty('--px', `${1 / view.get().zoom}px`)
      }, rest)
    }
    place()
    const end = view.subscribe(place)
    return () => {
      clearTimeout(timer)
      end()
    }
  }, [view, grid])

  const layer = (at: number) => (node: HTMLDivElement | null) => {
    if (node) layers.current[at] = node
  }
  const wide = 'absolute top-0 left-0 size-0 origin-top-left'
  return (
    <section
      ref={box}
      aria-label={label}
      aria-description="Tab goes from one element to the next, and Escape pressed twice leads out again."
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys of the stage are heard while it has the focus
      tabIndex={0}
      data-stage
      data-space-held={isSpaceHeld}
      className={cn(
        'relative touch-none select-none overflow-hidden outline-none focus-visible:outline-2 focus-visible:outline-primary focus-visible:-outline-offset-2',
        className,
      )}
      style={{ ...style, cursor: isPanning ? 'grabbing' : isSpaceHeld ? 'grab' : cursor }}
    >
      {isPainted && paint && (
        <Painted {...{ stage, elements, standing, paint }} above={paintedAbove} />
      )}
      <div ref={layer(0)} className={wide}>
        {below}
        {left.map((element) => (
          <StageItem
            key={`left ${element.id}`}
            stage={stage}
            element={element}
            draw={draw}
            isLeft
          />
        ))}
        {standing.map((element) => (
          <StageItem key={element.id} stage={stage} element={element} draw={draw} />
        ))}
        {above?.(isPainted)}
      </div>
      {/* A press on a mark is the mark's own, and neither selects nor moves what lies below. */}
      <div ref={layer(1)} data-stage-own className={cn(wide, 'pointer-events-none')}>
        <Marquee stage={stage} />
        <Guides stage={stage} />
        {marks}
      </div>
      {children}
    </section>
  )
}

interface StageItemProps<E extends StageElement> {
  stage: StageControl<E>
  element: E
  draw: (element: E) => ReactNode
  /** It stays where it is while its like is dragged. */
  isLeft?: boolean
}

function Item<E extends StageElement>({ stage, element, draw, isLeft = false }: StageItemProps<E>) {
  const { id } = element
  const { live } = stage
  const node = useRef<HTMLDivElement>(null)
  const shown = usePatched(live, element)
  useLayoutEffect(() => (isLeft ? undefined : live.hold(id, node.current!)), [live, id, isLeft])
  const { x, y, width, height, rotation } = shown
  return (
    <div
      ref={node}
      data-stage-element={id}
      className="absolute"
      style={{ left: x, top: y, width, height, rotate: rotation ? `${rotation}deg` : undefined }}
    >
      {draw(shown)}
    </div>
  )
}
const StageItem = memo(Item) as typeof Item

interface PaintedProps<E extends StageElement> {
  stage: StageControl<E>
  elements: readonly E[]
  standing: readonly E[]
  paint: NonNullable<StageProps<E>['paint']>
  above?: readonly Drawn[]
}

const none: readonly Drawn[] = []

/** All that doesn't stand on the page; what is dragged of it has a canvas of its own. */
function Painted<E extends StageElement>({
  stage,
  elements,
  standing,
  paint,
  above = none,
}: PaintedProps<E>) {
  const { live, view } = stage
  const dragged = useSyncExternalStore(live.subscribe, () => live.dragged().ids)
  const [resting, moving] = useMemo(() => {
    const standingIds = new Set(standing.map(({ id }) => id))
    const painted = elements.filter(({ id }) => !standingIds.has(id))
    const drawn = (some: readonly E[]) =>
      some.map((element): Drawn => {
        const { x, y, width, height, rotation } = element
        return {
          box: around(element),
          paint(pen, zoom) {
            pen.translate(x, y)
            if (rotation) {
              pen.translate(width / 2, height / 2)
              pen.rotate((rotation * Math.PI) / 180)
              pen.translate(-width / 2, -height / 2)
            }
            paint(pen, element, zoom)
          },
        }
      })
    return [
      drawn(painted.filter(({ id }) => !dragged.has(id))),
      drawn(painted.filter(({ id }) => dragged.has(id))),
    ]
  }, [elements, standing, dragged, paint])
  const all = useMemo(() => [...resting, ...above], [resting, above])
  return (
    <>
      <StageCanvas view={view} drawn={all} />
      {moving.length > 0 && <StageCanvas view={view} drawn={moving} live={live} />}
    </>
  )
}

function Marquee<E extends StageElement>({ stage }: { stage: StageControl<E> }) {
  const box = useValue(stage.marquee)
  if (!box) return null
  const { x, y, width, height } = box
  return (
    <div
      className="absolute bg-primary-tint outline outline-primary"
      style={{ left: x, top: y, width, height, outlineWidth: 'var(--px)' }}
    />
  )
}
