/*
 * Puts the current slide on the shared stage, with its ground beneath and the marks for working on
 * it above. The view is fitted to the room until somebody moves or zooms it, and again whenever
 * the event sent by `fitSlide` arrives. While a group is open, the slide's elements lie faded
 * below those in `shown`, and a press outside the group closes it. The marks for selecting and
 * reshaping are there only while drawing is off.
 */
import { useEffect, useLayoutEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { SelectionMarks } from '#core/stage/SelectionMarks.tsx'
import { Stage } from '#core/stage/Stage.tsx'
import { useValue } from '#core/stage/value.ts'
import { fitted, toBoard } from '#core/stage/view.ts'
import { isWithin } from '#lib/shapes/box.ts'
import { ElementDrawing, PlacedElement } from '../elements/ElementDrawing.tsx'
import { SlideGround } from '../elements/SlideDrawing.tsx'
import { WritingContext } from '../elements/writing.ts'
import { type SlideElement, slideBox, slideHeight, slideWidth } from '../model/slide.ts'
import { ConnectorAnchorDots, ConnectorLayer } from './ConnectorMarks.tsx'
import { useDeck } from './deckControl.ts'
import { type Drawing, InkPreview } from './drawing.tsx'
import { PathPoints } from './PathPoints.tsx'
import { ShapeAdjustmentHandles } from './ShapeAdjustmentHandles.tsx'

/** An element on the stage, which may be the one that somebody writes in. */
function OnStage({ element }: { element: SlideElement }) {
  const deck = useDeck()
  // For each element but the edited one the value read here stays undefined, so it sees no change
  // when writing starts or ends elsewhere.
  const edited = useValue({
    subscribe: deck.edited.subscribe,
    get: () => (deck.edited.get()?.id === element.id ? deck.edited.get() : undefined),
  })
  const drawing = <ElementDrawing element={element} />
  const { slide } = deck.lists()
  // A freeform shape gets the plain drawing even while it is the edited element.
  if (!edited || !slide || element.content.shapeType === 'freeform') return drawing
  // Noted at render and sent along with the words, so that a save names the slide and group the
  // text belongs to and does not depend on where the deck stands by then.
  const place = { slide, groupId: deck.group.get() }
  return (
    <WritingContext
      value={{
        ...edited,
        save: (...words) => deck.write(place, ...words),
        end: () => deck.edited.set(undefined),
      }}
    >
      <ElementDrawing element={{ ...element }} />
    </WritingContext>
  )
}

/**
 * Connectors get nothing here because `ConnectorLayer` draws them in the layer above. Defined
 * outside the component, the function keeps its identity from render to render.
 */
const draw = (element: SlideElement) =>
  element.type === 'connector' ? null : <OnStage element={element} />

/** The slide that is being made, as large as there is room. */
export function SlideStage({
  shown,
  drawing,
}: {
  shown: readonly SlideElement[]
  drawing: Drawing
}) {
  const deck = useDeck()
  const { stage, edited } = deck
  const { view } = stage
  const { slide } = deck.lists()
  const groupId = useValue(deck.group)
  const writtenId = useValue(edited)?.id
  const mode = useValue(drawing.mode)
  // The view last set by fitting. While `view` still holds this very object, nobody has moved it
  // since.
  const fittedView = useRef(view.get())
  useLayoutEffect(() => {
    const show = () => {
      // Whoever looks at something closely goes on doing so when a panel opens.
      if (view.get() !== fittedView.current) return
      const target = fitted(slideBox, view.size.get(), 36, 4)
      if (!target || view.size.get().width === 0) return
      // The same object goes into the ref and the view, because the check above compares by
      // identity. A copy would end the automatic fitting after the first time.
      fittedView.current = target
      view.set(target)
    }
    // The first fit happens in the layout effect, before the browser paints, so the slide is not
    // seen jumping into place.
    show()
    return view.size.subscribe(show)
  }, [view])
  useEffect(() => {
    const fitAgain = () => {
      // Unlike `show` this does not ask whether the view was moved, so it also brings back a slide
      // that somebody has zoomed into.
      const target = fitted(slideBox, view.size.get(), 36, 4)
      if (!target) return
      fittedView.current = target
      view.animateTo(target, 200)
    }
    addEventListener('deckora-fit', fitAgain)
    return () => removeEventListener('deckora-fit', fitAgain)
  }, [view])
  // Undefined when no group is open and also when the open one is no longer on the slide; the
  // stage then behaves as if none were open.
  const group = slide?.elements.find(({ id }) => id === groupId)

  // With a group open no connectors are drawn: the layer above is left out, and the faded copy of
  // the slide skips them too.
  return (
    <div
      className="size-full"
      onPointerDownCapture={(event) => {
        if (!group) return
        const box = event.currentTarget.getBoundingClientRect()
        // From the window to the box, and from there through the view's shift and zoom to slide
        // units, in which the group's place is given.
        const at = toBoard(view.get(), { x: event.clientX - box.left, y: event.clientY - box.top })
        // Rotation is set to 0 so that the test uses the upright box, as the dashed frame around
        // the group does.
        if (isWithin({ ...group, rotation: 0 }, at, 12)) return
        // This runs in the capture phase, before the stage handles the same press. `flushSync`
        // renders the closed group first, so that the press then meets the whole slide.
        flushSync(() => {
          stage.select([])
          deck.group.set(undefined)
        })
      }}
    >
      <Stage
        stage={stage}
        elements={shown}
        draw={draw}
        label="Slide"
        className="size-full bg-muted/60"
        cursor={mode === 'off' ? 'default' : 'crosshair'}
        below={
          <div
            data-slide-export
            className="slide absolute top-0 left-0 shadow-raised"
            style={{ width: slideWidth, height: slideHeight }}
          >
            <SlideGround background={slide?.background ?? null} />
            {group &&
              slide!.elements.map((element) => (
                <div
                  key={element.id}
                  className="pointer-events-none transition-opacity duration-150"
                  style={{ opacity: element === group ? 0.12 : 0.3 }}
                >
                  {element.type !== 'connector' && <PlacedElement element={element} />}
                </div>
              ))}
          </div>
        }
        above={() => (
          <>
            {!group && <ConnectorLayer elements={slide?.elements ?? []} />}
            {/* What lies beside the slide is there, and is not shown. */}
            <div
              className="pointer-events-none absolute top-0 left-0"
              style={{
                width: slideWidth,
                height: slideHeight,
                boxShadow: '0 0 0 6000px color-mix(in oklab, var(--muted) 82%, transparent)',
              }}
            />
          </>
        )}
        marks={
          <>
            {group && (
              <div
                className="absolute rounded-md border-2 border-primary/40 border-dashed"
                style={{
                  left: group.x - 4,
                  top: group.y - 4,
                  width: group.width + 8,
                  height: group.height + 8,
                }}
              />
            )}
            {mode === 'off' && (
              <>
                <SelectionMarks stage={stage} editedId={writtenId} />
                <ConnectorAnchorDots />
                <ShapeAdjustmentHandles />
                <PathPoints />
              </>
            )}
            <InkPreview drawing={drawing} />
          </>
        }
      />
    </div>
  )
}

/** Shows the whole slide again. */
export const fitSlide = () => dispatchEvent(new Event('deckora-fit'))
