/*
 * Builds the toolbar that puts new elements on a slide, with its pickers for shapes, icons and
 * table sizes and the settings for drawing. Elements made here start at 0, 0 and go through `add`,
 * which has them placed by `centred` and gives them to the deck. Pictures, GIFs and cards are left
 * to callbacks from the parent. The pickers hold only their own open state and input and report a
 * choice upwards, while the drawing settings live in the shared `drawing` values.
 */
import {
  ChartColumn,
  CodeXml,
  Eraser,
  Highlighter,
  Image,
  LayoutGrid,
  type LucideIcon,
  Music,
  Pencil,
  Pentagon,
  Smile,
  Table,
  Type,
  Video,
} from 'lucide-react'
import { useState } from 'react'
import { CollectionIcon } from '#core/icons/CollectionIcon.tsx'
import { useValue } from '#core/stage/value.ts'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { ShapeDrawing } from '../elements/ShapeDrawing.tsx'
import { composeSlide } from '../model/composeSlide.ts'
import {
  centred,
  makeChartElement,
  makeCodeElement,
  makeIconElement,
  makeTextElement,
  tableOf,
} from '../model/factories.ts'
import { iconCategories, popularIconIds } from '../model/icons.ts'
import { isLineShape, type ShapeKind, shapeCatalogue } from '../model/shapes.ts'
import type { NewElement } from '../model/slide.ts'
import type { DeckTheme } from '../model/theme.ts'
import { DeckColorPicker } from '../panels/DeckColorPicker.tsx'
import { applyLayout } from './applyLayout.ts'
import { useDeck } from './deckControl.ts'
import type { Drawing, DrawMode } from './drawing.tsx'
import { GifSearchPopover } from './GifSearchPopover.tsx'
import { LayoutPicker } from './LayoutPickers.tsx'
import { SmartArtPicker } from './SmartArtPicker.tsx'

/**
 * Picks the starting size by id, testing for lines first: among line shapes `line-v` gets 40 ×
 * 400, `line` 500 × 300 and the others 500 × 40. Of the rest, `process` gets 900 × 320,
 * `progress-bar` 600 × 100, the two rectangles 320 × 220 and anything else a square of 320. The
 * position stays at 0, 0 because the caller passes the result through `centred`.
 */
function newShape({ id }: ShapeKind, { colors }: DeckTheme): NewElement {
  const isLine = isLineShape(id)
  const [width, height] = isLine
    ? id === 'line-v'
      ? [40, 400]
      : [500, id === 'line' ? 300 : 40]
    : id === 'process'
      ? [900, 320]
      : id === 'progress-bar'
        ? [600, 100]
        : [320, id === 'rectangle' || id === 'rounded-rect' ? 220 : 320]
  return {
    type: 'shape',
    x: 0,
    y: 0,
    width,
    height,
    rotation: 0,
    locked: false,
    content: { shapeType: id },
    style: {
      fill: colors.primary,
      ...(isLine && { borderColor: colors.primary, borderWidth: 6 }),
      ...(id === 'rounded-rect' && { borderRadius: 24 }),
      shapeTextSize: 28,
    },
  }
}

interface InsertBarProps {
  /**
   * Handed on to `DrawingTools`, which reads the mode and the pen from it and sets them.
   */
  drawing: Drawing
  onPicture: () => void
  /**
   * Gets the `url` of the picked GIF. Turning it into an element is the parent's task, unlike for
   * shapes and icons.
   */
  onGif: (address: string) => void
  onCards: () => void
}

/** Everything that can be put on a slide. */
export function InsertBar({ drawing, onPicture, onGif, onCards }: InsertBarProps) {
  const deck = useDeck()
  const { theme, slide } = deck.lists()
  const { colors, fonts } = theme
  // Falls back to 0 when there is no current slide, so the toolbar can still be drawn.
  const count = slide?.elements.length ?? 0
  // Passes on what `deck.add` returns, because `addText` needs the id of the element it has just
  // added.
  const add = (element: NewElement) => deck.add([centred(element, count)])
  const tool = (Icon: LucideIcon, label: string, run: () => void) => (
    <Button key={label} variant="ghost" size="sm" title={label} onClick={run}>
      <Icon aria-hidden /> <span className="max-xl:sr-only">{label}</span>
    </Button>
  )
  // Adds a text box and then opens it for typing. `fontFamily` is spread in last, so the theme's
  // body font wins over a font that `makeTextElement` may have set.
  const addText = () => {
    const text = makeTextElement(0, 0, 800, 90, 'New text', 48, { color: colors.text })
    const [id] = add({ ...text, style: { ...text.style, fontFamily: fonts.body } })
    // The microtask runs once the current click code has finished, so the box is marked as edited
    // after the add and not in the middle of it. `id!` relies on `deck.add` giving back an id for
    // the one element passed in.
    queueMicrotask(() => deck.edited.set({ id: id!, isNew: true }))
  }
  // Borrows the look of a composed slide: a whole `chart-focus` slide is made with the current
  // theme, and only its chart is kept. The `!` holds as long as that composition contains an
  // element of type `chart`; without one, taking `content` and `style` from the result would
  // throw.
  const sampleChart = () =>
    composeSlide(
      {
        kind: 'chart-focus',
        title: '',
        chart: {
          type: 'bar',
          labels: ['Q1', 'Q2', 'Q3', 'Q4'],
          series: [{ label: 'Series 1', values: [30, 50, 40, 70] }],
        },
      },
      { theme, style: 'professional' },
    ).elements.find(({ type }) => type === 'chart')!
  return (
    <div className="flex min-w-0 items-center gap-0.5 overflow-x-auto">
      {tool(Type, 'Text', addText)}
      <ShapePicker onChoose={(kind) => add(newShape(kind, theme))} />
      {tool(Image, 'Picture', onPicture)}
      <DeckIconPicker onSelectIcon={(id) => add(makeIconElement(0, 0, 160, id, colors.primary))} />
      {tool(ChartColumn, 'Chart', () => {
        // `makeChartElement` supplies the frame and gets empty data, because the sample's
        // `content` and `style` replace its own. `slot` is set to undefined so that the new chart
        // does not carry over a value from the composed slide.
        const { content, style } = sampleChart()
        add({
          ...makeChartElement(0, 0, 960, 560, 'bar', [], [], ''),
          content: { ...content, slot: undefined },
          style,
        })
      })}
      <TableSizePicker
        onSelectSize={(rows, columns) => {
          // Only row 0 gets text. A choice of 3 × 2 gives `Column 1` and `Column 2` as the first
          // row, followed by two rows of two empty strings.
          const cells = Array.from({ length: rows }, (_, row) =>
            Array.from({ length: columns }, (__, column) => (row ? '' : `Column ${column + 1}`)),
          )
          add(tableOf(cells, theme))
        }}
      />
      <SmartArtPicker />
      {tool(LayoutGrid, 'Cards', onCards)}
      <DropdownMenu
        trigger={
          <Button variant="ghost" size="sm" title="More">
            <Video aria-hidden /> <span className="max-xl:sr-only">Media</span>
          </Button>
        }
      >
        <MenuItem icon={Video} onClick={() => add({ ...blank('video'), width: 960, height: 540 })}>
          Video or page
        </MenuItem>
        <MenuItem icon={Music} onClick={() => add({ ...blank('audio'), width: 700, height: 110 })}>
          Audio
        </MenuItem>
        <MenuItem
          icon={CodeXml}
          onClick={() => {
            const code = "// Your code here\nconst hello = 'world'"
            const made = makeCodeElement(0, 0, 960, 420, code, 'javascript')
            // Spreading `made.style` first keeps the rest of the style and changes the font size
            // alone.
            add({ ...made, style: { ...made.style, fontSize: 28 } })
          }}
        >
          Code
        </MenuItem>
      </DropdownMenu>
      <GifSearchPopover onSelectGif={onGif} />
      <DrawingTools drawing={drawing} />
      <LayoutPicker onApplyLayout={(layout) => applyLayout(deck, layout)} />
    </div>
  )
}

/**
 * Makes a bare element with fresh `content` and `style` objects on each call, so no two elements
 * share them. The size of 100 × 100 is a filler that the media items and the shape previews
 * override. It can stand below `InsertBar` because it is called only after the module has loaded.
 */
const blank = (type: string): NewElement => ({
  type,
  x: 0,
  y: 0,
  width: 100,
  height: 100,
  rotation: 0,
  locked: false,
  content: {},
  style: {},
})

/**
 * Draws each choice with `ShapeDrawing` from a made-up element of 20 × 20, so a new entry in the
 * catalogue needs no icon of its own. The made-up element never reaches the deck: `onChoose` gets
 * the catalogue entry, and `newShape` builds the real one.
 */
function ShapePicker({ onChoose }: { onChoose: (kind: ShapeKind) => void }) {
  const [isOpen, setOpen] = useState(false)
  // Groups come out in the order in which they first turn up in the catalogue, so moving an entry
  // there can move a whole heading here.
  const groups = Map.groupBy(shapeCatalogue.values(), ({ group }) => group)
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      className="w-72"
      trigger={
        <Button variant="ghost" size="sm" title="Shape">
          <Pentagon aria-hidden /> <span className="max-xl:sr-only">Shape</span>
        </Button>
      }
    >
      <div className="max-h-96 overflow-y-auto">
        {[...groups].map(([group, kinds]) => (
          <section key={group} className="mb-3">
            <h3 className="mb-1 text-muted-foreground text-xs">{group}</h3>
            <div className="grid grid-cols-7 gap-1">
              {kinds.map((kind) => (
                <button
                  key={kind.id}
                  type="button"
                  title={kind.label}
                  aria-label={kind.label}
                  className="relative size-8 rounded-md hover:bg-accent"
                  onClick={() => {
                    setOpen(false)
                    onChoose(kind)
                  }}
                >
                  <span className="pointer-events-none absolute inset-1.5">
                    <ShapeDrawing
                      element={{
                        ...blank('shape'),
                        id: `choice-${kind.id}`,
                        width: 20,
                        height: 20,
                        content: {
                          shapeType: kind.id,
                          showLabel: false,
                          segments: [{}, {}, {}],
                          items: ['', '', ''],
                        },
                        style: {
                          fill: '#64748b',
                          ringWidth: 20,
                          borderRadius: kind.id === 'rounded-rect' ? 5 : 0,
                          ...(isLineShape(kind.id) && { borderWidth: 2, borderColor: '#64748b' }),
                        },
                      }}
                    />
                  </span>
                </button>
              ))}
            </div>
          </section>
        ))}
      </div>
    </Popover>
  )
}

/**
 * Offers three ways to an icon: the categories while the search field is empty, a filtered list
 * once something is typed, and a field for a full id. All three end in `choose`.
 */
function DeckIconPicker({ onSelectIcon }: { onSelectIcon: (id: string) => void }) {
  const [isOpen, setOpen] = useState(false)
  const [search, setSearch] = useState('')
  // Passed on exactly as typed when Enter is pressed; an empty field is ignored. Nothing checks
  // here that such an icon exists.
  const [own, setOwn] = useState('')
  // Clears `search` so that the picker opens with its categories next time. `own` is left as it
  // is.
  const choose = (id: string) => {
    setOpen(false)
    setSearch('')
    onSelectIcon(id)
  }
  // The part of an id after the colon serves as tooltip and label, so `mdi:rocket-launch` reads
  // `rocket-launch`. Ids in the lists therefore need a colon, or their buttons have no name.
  const icons = (ids: readonly string[]) => (
    <div className="grid grid-cols-7 gap-0.5">
      {ids.map((id) => (
        <button
          key={id}
          type="button"
          title={id.split(':')[1]}
          aria-label={id.split(':')[1]}
          onClick={() => choose(id)}
          className="grid size-8 place-items-center rounded-md hover:bg-accent"
        >
          <CollectionIcon name={id} className="size-4.5" />
        </button>
      ))}
    </div>
  )
  // Matches any part of the id, including what stands before the colon. Only the typed text is
  // lowercased, so the ids have to be in lower case to be found. An empty search matches
  // everything, but the categories are shown then instead.
  const found = popularIconIds.filter((id) => id.includes(search.toLowerCase()))
  const field = 'h-8 w-full rounded-md border bg-field px-2.5 outline-none focus:border-ring'
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      className="w-72"
      trigger={
        <Button variant="ghost" size="sm" title="Icon">
          <Smile aria-hidden /> <span className="max-xl:sr-only">Icon</span>
        </Button>
      }
    >
      <input
        type="search"
        aria-label="Search icons"
        placeholder="Search icons..."
        value={search}
        onChange={({ target }) => setSearch(target.value)}
        className={field}
      />
      <div className="my-2 h-64 overflow-y-auto">
        {search
          ? found.length
            ? icons(found)
            : 'No icons found'
          : Object.entries(iconCategories).map(([name, ids]) => (
              <section key={name} className="mb-2">
                <h3 className="mb-1 text-muted-foreground text-xs">{name}</h3>
                {icons(ids)}
              </section>
            ))}
      </div>
      <input
        aria-label="Any other icon"
        placeholder="Custom: e.g. mdi:rocket-launch"
        value={own}
        onChange={({ target }) => setOwn(target.value)}
        onKeyDown={({ key }) => key === 'Enter' && own && choose(own)}
        className={field}
      />
    </Popover>
  )
}

/**
 * Counting from 1 leaves 0 free to mean that no size is chosen yet. The length sets the largest
 * table, 8 × 8, and has to agree with the `grid-cols-8` class below.
 */
const eight = [1, 2, 3, 4, 5, 6, 7, 8]

/** As many rows and columns as are swept over. */
export function TableSizePicker({
  onSelectSize,
}: {
  onSelectSize: (rows: number, columns: number) => void
}) {
  const [isOpen, setOpen] = useState(false)
  // The size under the pointer or the focus. A cell lights up if its row and its column both lie
  // within it, so at 3 rows and 2 columns the six cells in the top left corner are lit.
  const [[rows, columns], setSize] = useState([0, 0])
  return (
    <Popover
      open={isOpen}
      onOpenChange={(open) => {
        // A click on a cell closes the popover through `setOpen` alone and leaves the last size
        // standing. Resetting on opening as well as on closing clears it before the grid is seen
        // again.
        setOpen(open)
        setSize([0, 0])
      }}
      trigger={
        <Button variant="ghost" size="sm" title="Table">
          <Table aria-hidden /> <span className="max-xl:sr-only">Table</span>
        </Button>
      }
    >
      <p className="mb-2 text-muted-foreground text-xs tabular-nums">
        {rows ? `${rows} × ${columns}` : 'Select table size'}
      </p>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its cells are buttons */}
      <div className="grid grid-cols-8 gap-0.5" onMouseLeave={() => setSize([0, 0])}>
        {eight.flatMap((row) =>
          eight.map((column) => (
            <button
              key={`${row} ${column}`}
              type="button"
              aria-label={`${row} × ${column}`}
              onMouseEnter={() => setSize([row, column])}
              onFocus={() => setSize([row, column])}
              onClick={() => {
                setOpen(false)
                // Uses the cell's own numbers and not the size in state, so the table is right
                // even if no hover came before the press.
                onSelectSize(row, column)
              }}
              className={`size-5 rounded-xs border ${row <= rows && column <= columns ? 'border-primary bg-primary-tint' : 'bg-field'}`}
            />
          )),
        )}
      </div>
    </Popover>
  )
}

/**
 * `off` has no button of its own: pressing the active mode again switches drawing off.
 */
const drawModes: readonly (readonly [DrawMode, LucideIcon, string])[] = [
  ['pen', Pencil, 'Pen'],
  ['marker', Highlighter, 'Marker'],
  ['eraser', Eraser, 'Eraser'],
]

/**
 * Works on the shared `drawing` values directly and keeps no copy, so the buttons follow a change
 * of mode made elsewhere too. The pen is one object, so each control spreads the current `pen`
 * before its own field; setting only `color` would drop the width and the smoothing.
 */
function DrawingTools({ drawing }: { drawing: Drawing }) {
  const { theme } = useDeck().lists()
  const mode = useValue(drawing.mode)
  const pen = useValue(drawing.pen)
  return (
    <Popover
      isSticky
      className="w-60"
      trigger={
        <Button
          variant="ghost"
          size="sm"
          title="Draw"
          aria-pressed={mode !== 'off'}
          className={mode === 'off' ? '' : 'bg-primary-tint text-primary'}
        >
          <Pencil aria-hidden /> <span className="max-xl:sr-only">Draw</span>
        </Button>
      }
    >
      <div className="flex flex-col gap-3">
        <div className="flex gap-1">
          {drawModes.map(([id, icon, label]) => (
            <IconButton
              key={id}
              icon={icon}
              label={label}
              aria-pressed={mode === id}
              className={mode === id ? 'bg-primary-tint text-primary' : ''}
              onClick={() => drawing.mode.set(mode === id ? 'off' : id)}
            />
          ))}
        </div>
        <DeckColorPicker
          value={pen.color}
          theme={theme}
          onChange={(color) => drawing.pen.set({ ...pen, color })}
        />
        <Slider
          aria-label="Width"
          min={1}
          max={30}
          value={pen.width}
          onValueChange={(width) => drawing.pen.set({ ...pen, width })}
        />
        <Switch
          label="Smooth lines"
          checked={pen.smoothing}
          onCheckedChange={(smoothing) => drawing.pen.set({ ...pen, smoothing })}
        />
      </div>
    </Popover>
  )
}
