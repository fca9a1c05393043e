/*
 * Lets people set a slide's background and transition and change the order in which its animated
 * elements appear. The slide comes in through props and is never changed here: each edit goes out
 * through a callback, and the panels show it once a new slide comes back. Local state holds only
 * passing things, such as the dragged row or the running preview. In the build order, dragging,
 * Alt with the arrow keys and the preview all work on positions in one sorted list of rows.
 */
import { GripVertical, ImagePlus, ListOrdered, Loader, Play } from 'lucide-react'
import { AnimatePresence, motion } from 'motion/react'
import { useEffect, useRef, useState } from 'react'
import { slideTransition } from '#core/stage/slideTransition.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import { readText } from '#lib/read.ts'
import type { SlideBackground, SlideElement } from '../model/slide.ts'
import type { DeckTheme } from '../model/theme.ts'
import type { Slide } from '../records/slides.ts'
import { entranceTypes, exitTypes } from './controls.ts'
import { DeckColorPicker } from './DeckColorPicker.tsx'
import { gradientPresets, transitionNames } from './slideMotions.ts'

/**
 * The optional callbacks also decide what is shown: without onUpdateTransition there is no
 * transition field, and without onChoosePicture no picture button.
 */
interface SlideBackgroundPanelProps {
  slide: Slide
  onUpdateBackground: (background: SlideBackground) => void
  onUpdateTransition?: (transition: string) => void
  onChoosePicture?: () => void
  theme?: DeckTheme
}

const solid = ['#FFFFFF', '#0F172A', '#1E293B', '#F8FAFC', '#EFF6FF', '#FEF3C7']

/** What lies behind a slide, and how it comes. */
export function SlideBackgroundPanel(props: SlideBackgroundPanelProps) {
  const { slide, onUpdateBackground, onUpdateTransition, onChoosePicture, theme } = props
  const { background, transition } = slide
  // An image's value isn't handed to the color picker, which then gets white, as it does with no
  // background at all. A gradient's value is passed on as it is.
  const value = background && background.type !== 'image' ? background.value : '#FFFFFF'
  // Serves colors and gradients alike, since CSS background takes both. The pressed state compares
  // the exact strings, so #ffffff wouldn't match #FFFFFF. The label is the React key and must be
  // unique within its grid.
  const swatch = (label: string, next: SlideBackground) => (
    <button
      key={label}
      type="button"
      title={label}
      aria-label={label}
      aria-pressed={background?.value === next.value}
      onClick={() => onUpdateBackground(next)}
      className="h-8 rounded-md border border-foreground/15 aria-pressed:ring-2 aria-pressed:ring-ring"
      style={{ background: next.value }}
    />
  )
  return (
    <div className="flex flex-col gap-3">
      <Field label="Background Color">
        <DeckColorPicker
          label="Slide Background"
          value={value}
          theme={theme}
          onChange={(color) => onUpdateBackground({ type: 'solid', value: color })}
        />
      </Field>
      <div className="grid grid-cols-6 gap-1.5">
        {solid.map((color) => swatch(color, { type: 'solid', value: color }))}
      </div>
      <h3 className="text-muted-foreground text-xs">Gradient Presets</h3>
      <div className="grid grid-cols-4 gap-1.5">
        {gradientPresets.map(([label, gradient]) =>
          swatch(label, { type: 'gradient', value: gradient }),
        )}
      </div>
      {onChoosePicture && (
        <Button variant="outline" size="sm" onClick={onChoosePicture}>
          <ImagePlus aria-hidden /> Background Picture
        </Button>
      )}
      {onUpdateTransition && (
        <TransitionField transition={transition} onChange={onUpdateTransition} />
      )}
    </div>
  )
}

function TransitionField({
  transition,
  onChange,
}: {
  transition: string
  onChange: (transition: string) => void
}) {
  // Counts the plays. The number is the key of the moving box, so a higher one makes
  // AnimatePresence play the old box's exit and, with mode "wait", only then bring in the new one.
  const [replay, setReplay] = useState(0)
  const { initial, animate, exit } = slideTransition(transition, 1)
  return (
    <>
      <Field label="Slide Transition">
        <Select
          options={transitionNames.map(([value, label]) => ({ value, label }))}
          value={transition as 'none'}
          onValueChange={(next) => {
            // Raising the count along with the change makes a newly chosen transition play at
            // once, without a press on Preview.
            onChange(next)
            setReplay(replay + 1)
          }}
        />
      </Field>
      {transition !== 'none' && (
        <div className="relative aspect-video overflow-hidden rounded-lg border bg-muted">
          <AnimatePresence mode="wait">
            <motion.div
              key={replay}
              {...{ initial, animate, exit }}
              className="absolute inset-3 grid place-items-center rounded-md bg-primary-fill text-white"
            >
              {transition}
            </motion.div>
          </AnimatePresence>
          <Button
            variant="outline"
            size="sm"
            className="absolute right-1.5 bottom-1.5"
            onClick={() => setReplay(replay + 1)}
          >
            <Play aria-hidden /> Preview
          </Button>
        </div>
      )}
    </>
  )
}

/**
 * Only the entrance counts: an element with an exitType but no type, or with type 'none', is left
 * out of the build order.
 */
export const isAnimated = ({ animation }: SlideElement): boolean =>
  Boolean(animation?.type && animation.type !== 'none')

/** A slide's animated elements in the order in which they appear. */
export const inBuildOrder = (elements: readonly SlideElement[]): SlideElement[] =>
  elements
    .filter(isAnimated)
    .toSorted((a, b) => (a.animation?.buildOrder ?? 0) - (b.animation?.buildOrder ?? 0))

/** What an element is called where it isn't seen. */
export const elementLabel = ({ type, content }: SlideElement): string => {
  // The order is the preference: text, then label, then icon name. Trimming turns blanks into an
  // empty string, which find(Boolean) skips.
  const text = [content.text, content.label, content.iconName].map((each) =>
    readText(each, '').trim(),
  )
  // Cut to 40 characters. With nothing to show, the type is capitalized instead, 'shape' becoming
  // 'Shape', so the type must not be empty.
  return text.find(Boolean)?.slice(0, 40) || type[0]!.toUpperCase() + type.slice(1)
}
/**
 * A missing id reads as 'none', and an id that isn't in the list is shown as it stands.
 */
const nameOf = (names: readonly (readonly [string, string])[], id = 'none') =>
  names.find(([each]) => each === id)?.[1] ?? id

interface BuildOrderPanelProps {
  slide: Slide
  /** All new orders at once: they are one step to whoever takes them back. */
  onReorder: (animations: ReadonlyMap<string, SlideElement['animation']>) => void
  selectedIds: ReadonlySet<string>
  onSelect: (id: string) => void
}

/** The order in which a slide is built, to be pulled into another one. */
export function BuildOrderPanel({ slide, onReorder, selectedIds, onSelect }: BuildOrderPanelProps) {
  // Holds an id and not a position, so a drop still finds the right row if the rows have changed
  // during the drag.
  const [dragged, setDragged] = useState<string>()
  // Undefined while no preview runs, -1 in the pause before the first row, then the position of
  // the ringed row.
  const [shown, setShown] = useState<number>()
  // Each step of the preview puts its timer here in place of the one that has just fired, so
  // clearing this one on unmount stops the whole chain.
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  // Positions count from here on, not the stored numbers: build orders 0, 0 and 5 become rows 0, 1
  // and 2. Equal numbers keep the order of slide.elements, as toSorted is stable. The hooks stay
  // above the early return below, so that they run in every render.
  const rows = inBuildOrder(slide.elements)
  if (!rows.length) {
    return (
      <div className="flex flex-col items-center gap-2 py-6 text-center text-muted-foreground">
        <ListOrdered aria-hidden className="size-6 opacity-50" />
        No animated elements. Select an element and add an animation.
      </div>
    )
  }
  // The row is taken out before it is put in at the target's old position. In A B C D, A dropped
  // on C gives B C A D, below the target, while D dropped on B gives A D B C, above it.
  const drop = (at: number) => {
    setDragged(undefined)
    const from = rows.findIndex(({ id }) => id === dragged)
    // Nothing is reported for something that isn't one of these rows, or for a row dropped on
    // itself.
    if (from < 0 || from === at) return
    const next = rows.toSpliced(from, 1).toSpliced(at, 0, rows[from]!)
    // Numbers every row anew from 0, which also removes gaps and ties. The rest of each animation
    // is kept.
    onReorder(
      new Map(next.map(({ id, animation }, buildOrder) => [id, { ...animation, buildOrder }])),
    )
  }
  // Rings the rows one after another for about as long as each entrance takes. The chain keeps the
  // rows it started with, so at + 1 stays within them.
  const preview = () => {
    const show = (at: number) => {
      const { animation } = rows[at]!
      setShown(at)
      // Seconds to milliseconds, plus a short gap: delay 0.5 and duration 1 give 1600. A duration
      // of 0 counts as 0.4, like a missing one, so without a delay the row is ringed for 500.
      const time = 1000 * ((animation?.delay ?? 0) + (animation?.duration || 0.4)) + 100
      const isLast = at === rows.length - 1
      timer.current = setTimeout(
        () => (isLast ? setShown(undefined) : show(at + 1)),
        time + (isLast ? 800 : 0),
      )
    }
    // Set before the first row is due, so that the button is disabled at once and a second chain
    // can't take over the shared timer.
    setShown(-1)
    timer.current = setTimeout(() => show(0), 300)
  }
  // Compared with undefined because 0, the first row, is falsy.
  const isRunning = shown !== undefined
  return (
    <div>
      <header className="mb-2 flex items-center justify-between">
        <h3 className="font-medium">Build Order</h3>
        <Button variant="ghost" size="sm" disabled={isRunning} onClick={preview}>
          {isRunning ? <Loader aria-hidden className="animate-spin" /> : <Play aria-hidden />}{' '}
          Preview
        </Button>
      </header>
      <ol className="flex flex-col gap-1">
        {rows.map((element, i) => {
          const { id, animation } = element
          const exit = animation?.exitType
          return (
            <li
              key={id}
              draggable
              onDragStart={() => setDragged(id)}
              onDragEnd={() => setDragged(undefined)}
              onDragOver={(event) => event.preventDefault()}
              onDrop={() => drop(i)}
              className={cn(
                'flex items-center gap-1.5 rounded-md border p-1.5',
                selectedIds.has(id) && 'bg-primary-tint',
                shown === i && 'ring-2 ring-ring',
                dragged === id && 'opacity-50',
              )}
            >
              <GripVertical
                aria-hidden
                className="size-4 shrink-0 cursor-grab text-muted-foreground"
              />
              <span className="grid size-5 shrink-0 place-items-center rounded-full bg-muted text-2xs tabular-nums">
                {i + 1}
              </span>
              <button
                type="button"
                className="min-w-0 flex-1 text-left"
                onClick={() => onSelect(id)}
                onKeyDown={(event) => {
                  // Other keys give undefined and are left alone, as are arrows without Alt. At
                  // either end rows[i + way] is missing, so nothing moves.
                  const way = { ArrowUp: -1, ArrowDown: 1 }[event.key]
                  if (!way || !event.altKey || !rows[i + way]) return
                  event.preventDefault()
                  // Swaps with the neighbor: ArrowUp on B in A B C gives B A C. All rows are then
                  // renumbered, as after a drop.
                  const next = rows.toSpliced(i, 1).toSpliced(i + way, 0, element)
                  onReorder(
                    new Map(next.map((each, n) => [each.id, { ...each.animation, buildOrder: n }])),
                  )
                }}
              >
                <span className="block truncate">{elementLabel(element)}</span>
                <span className="block truncate text-muted-foreground text-xs">
                  {nameOf(entranceTypes, animation?.type)}
                  {exit && exit !== 'none' && ` → ${nameOf(exitTypes, exit)}`}
                </span>
              </button>
            </li>
          )
        })}
      </ol>
    </div>
  )
}
