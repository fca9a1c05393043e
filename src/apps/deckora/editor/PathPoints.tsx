/*
 * Lays handles over a freeform shape that is open for editing, so that its points can be dragged
 * and its segments changed. The path is parsed from text on each render, changed as a list of
 * commands and written back as text. A drag shows through patches to `stage.live` and is stored
 * once at its end, whereas the buttons store at once. Both meet in `chosen`, which decides what
 * the buttons act on.
 */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { useShown } from '#core/stage/live.ts'
import { followMark } from '#core/stage/SelectionMarks.tsx'
import { useValue } from '#core/stage/value.ts'
import { readText } from '#lib/read.ts'
import {
  convertCurveToLine,
  convertLineToCurve,
  movedPoint,
  type PathCommand,
  parsePathData,
  pathAnchors,
  pathControlPoints,
  removePathPoint,
  serializePathCommands,
  splitPathSegment,
} from '../model/pathData.ts'
import type { SlideElement } from '../model/slide.ts'
import { useDeck } from './deckControl.ts'

/** The points of a shape that was drawn by hand, once it is opened. */
export function PathPoints() {
  const { stage, edited } = useDeck()
  const element = stage.element(useValue(edited)?.id ?? '')
  return element?.content.shapeType === 'freeform' ? <Points element={element} /> : null
}

/**
 * Handles are drawn from `element`, which takes in live changes, while writes start from `stored`,
 * the element as it was passed in.
 */
function Points({ element: stored }: { element: SlideElement }) {
  const { stage, update } = useDeck()
  const element = useShown(stage.live, stored)
  // Index of the command pressed last. Control points appear for it and for the next command, so
  // choosing 2 shows those of 2 and 3. With nothing chosen the filter looks for undefined and -1,
  // which match no command.
  const [chosen, setChosen] = useState<number>()
  const { x, y, width, height, rotation, content } = element
  const commands = parsePathData(readText(content.freeformPath, ''))
  // Spreads the other content back in, so that a changed path does not drop the rest, such as
  // `shapeType`.
  const withPath = (next: readonly PathCommand[]) => ({
    content: { ...stored.content, freeformPath: serializePathCommands(next) },
  })
  const change = (next: readonly PathCommand[]) => update(stored.id, withPath(next))
  const press = (cmdIndex: number, pointIndex: number) => (event: React.PointerEvent) => {
    // The path as it was at the press. Each move is worked out from it and from the whole distance
    // since `from`, so rounding does not add up during a drag.
    const began = parsePathData(readText(stored.content.freeformPath, ''))
    const { zoom } = stage.view.get()
    const from = { x: event.clientX, y: event.clientY }
    let next: PathCommand[] | undefined
    setChosen(cmdIndex)
    followMark(
      event,
      ({ clientX, clientY }) => {
        // Turns screen pixels into a percentage of the shape's box, to one decimal. At zoom 2 and
        // a width of 200, a move of 30 pixels is 30 / 400 = 0.075, which becomes 75 and then 7.5.
        const dx = Math.round(((clientX - from.x) / (zoom * width)) * 1000) / 10
        const dy = Math.round(((clientY - from.y) / (zoom * height)) * 1000) / 10
        next = movedPoint(began, cmdIndex, pointIndex, dx, dy)
        stage.live.patch(new Map([[stored.id, withPath(next)]]))
      },
      () => {
        // A press without a move leaves `next` undefined, so it only chooses the point and stores
        // nothing. `flushSync` renders the stored change before going on, so that clearing the
        // live patch afterwards does not uncover the old path.
        if (next) flushSync(() => change(next!))
      },
      stage.live.clear,
    )
  }
  const command = chosen === undefined ? undefined : commands[chosen]
  const mark = 'pointer-events-auto absolute size-2.5 cursor-move border border-primary'
  // The translation moves a handle by half its own size, which puts its middle and not its corner
  // on the point.
  const small = { translate: '-50% -50%', scale: 'calc(var(--px) / 1px)' }
  const action = (label: string, run: () => void) => (
    <button key={label} type="button" onClick={run} className="rounded px-1.5 py-1 hover:bg-accent">
      {label}
    </button>
  )
  return (
    <div
      className="pointer-events-none absolute"
      style={{ left: x, top: y, width, height, rotate: rotation ? `${rotation}deg` : undefined }}
    >
      {pathControlPoints(commands)
        .filter(({ cmdIndex }) => cmdIndex === chosen || cmdIndex === (chosen ?? -2) + 1)
        .map(({ cmdIndex, pointIndex, x: left, y: top }) => (
          <span
            key={`${cmdIndex} ${pointIndex}`}
            aria-hidden
            className={`${mark} rounded-full bg-primary-tint`}
            style={{ left: `${left}%`, top: `${top}%`, ...small }}
            onPointerDown={press(cmdIndex, pointIndex)}
          />
        ))}
      {pathAnchors(commands).map(({ cmdIndex, x: left, y: top }) => (
        <span
          key={cmdIndex}
          aria-hidden
          className={`${mark} ${cmdIndex === chosen ? 'bg-primary' : 'bg-background'}`}
          style={{ left: `${left}%`, top: `${top}%`, ...small }}
          onPointerDown={press(cmdIndex, commands[cmdIndex]!.points.length - 1)}
        />
      ))}
      {command && command.type !== 'Z' && (
        <div
          data-stage-own
          className="pointer-events-auto absolute bottom-full left-1/2 flex whitespace-nowrap rounded-lg border bg-popover p-0.5 text-xs shadow-popover"
          style={{
            transformOrigin: 'bottom center',
            translate: '-50% calc(-48 * var(--px))',
            scale: 'calc(var(--px) / 1px)',
          }}
        >
          {command.type === 'L' &&
            action('Curve', () => change(convertLineToCurve(commands, chosen!)))}
          {(command.type === 'C' || command.type === 'Q') &&
            action('Straight', () => change(convertCurveToLine(commands, chosen!)))}
          {command.type !== 'M' &&
            action('Add point', () => change(splitPathSegment(commands, chosen!)))}
          {pathAnchors(commands).length > 2 &&
            action('Remove', () => {
              // Once a command is gone, the old index may stand for another one. `chosen!` on the
              // next line still holds the old value, because state changes only with the next
              // render.
              setChosen(undefined)
              change(removePathPoint(commands, chosen!))
            })}
        </div>
      )}
    </div>
  )
}
