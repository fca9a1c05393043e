/*
 * Shows the settings for whatever is selected on the stage: the slide's own when nothing is, group
 * and alignment actions for several elements, and the full set of sections for one. The sections
 * read the element they are given and write through the deck control, mostly by copying `style` or
 * `content` with one change in it. Dragged sliders may patch the live stage first. Which sections
 * and fields appear depends on the element's type, and for shapes also on the kind of shape.
 * Picture dialogs belong to the caller and are reached through callbacks passed down.
 */
import {
  AlignCenter,
  AlignCenterHorizontal,
  AlignCenterVertical,
  AlignEndHorizontal,
  AlignEndVertical,
  AlignHorizontalDistributeCenter,
  AlignJustify,
  AlignLeft,
  AlignRight,
  AlignStartHorizontal,
  AlignStartVertical,
  AlignVerticalDistributeCenter,
  AlignVerticalJustifyCenter,
  AlignVerticalJustifyEnd,
  AlignVerticalJustifyStart,
  Bold,
  BringToFront,
  ChevronDown,
  ChevronUp,
  Group,
  ImagePlus,
  Italic,
  Lock,
  LockOpen,
  type LucideIcon,
  Plus,
  SendToBack,
  Underline,
  Ungroup,
} from 'lucide-react'
import type { ReactNode } from 'react'
import { useValue } from '#core/stage/value.ts'
import { Button } from '#core/ui/Button.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Select } from '#core/ui/Select.tsx'
import { readList, readText } from '#lib/read.ts'
import type { Alignment } from '#lib/shapes/alignment.ts'
import { type DeckControl, useDeck } from '../editor/deckControl.ts'
import { resizedChildren } from '../editor/stageElements.ts'
import { readChartData } from '../elements/chartData.ts'
import { dataVisuals } from '../elements/dataVisuals.tsx'
import { childrenOf, type ElementAnimation, type SlideElement } from '../model/slide.ts'
import {
  defaultSmartArtItems,
  generateSmartArt,
  readDataSource,
  type SmartArtDataSource,
} from '../model/smartArt.ts'
import { ChartDataEditor } from './ChartDataEditor.tsx'
import { ControlFields, DraftInput, SizeInput, StepSlider } from './ControlFields.tsx'
import {
  controlsOf,
  entranceTypes,
  exitTypes,
  figureControls,
  filterPresets,
  glassPresets,
  processControls,
  shadowPresets,
  textEffects,
} from './controls.ts'
import { DataSourceEditor } from './DataSourceEditor.tsx'
import { BuildOrderPanel, SlideBackgroundPanel } from './SlidePanels.tsx'

/**
 * The dialogs for pictures live outside the panel. Two of them are told which element they are
 * for, while the background one concerns the slide.
 */
interface PictureMeans {
  onReplaceImage: (id: string) => void
  onCropImage: (id: string) => void
  onBackgroundPicture: () => void
}

/** Everything about what is selected, or about the slide. */
export function PropertiesPanel(means: PictureMeans) {
  const deck = useDeck()
  // Called for the subscription alone: it renders the panel again when the selection changes. The
  // elements themselves are read from the stage on the next line.
  useValue(deck.stage.selected)
  const selection = deck.stage.selection()
  const { slide } = deck.lists()
  const [element] = selection
  // `SlideSections` relies on this check when it asserts that the slide exists.
  if (!slide) return null
  const title = !element
    ? 'Slide Properties'
    : selection.length > 1
      ? 'Multiple Selected'
      : `${element.type} Properties`
  // The element's id is the key of its sections, so selecting another element mounts them afresh.
  // Without it, half-typed drafts and open search or paste boxes could carry over from one element
  // to the next.
  return (
    <>
      <h2 className="border-b px-3 py-2.5 font-medium text-muted-foreground text-xs uppercase tracking-wide">
        {title}
      </h2>
      <div className="flex flex-col gap-4 p-3">
        {!element ? (
          <SlideSections means={means} />
        ) : selection.length > 1 ? (
          <MultiSelectionPanel count={selection.length} />
        ) : (
          <ElementSections key={element.id} element={element} means={means} />
        )}
      </div>
    </>
  )
}

function SlideSections({ means }: { means: PictureMeans }) {
  const deck = useDeck()
  const { slide, theme } = deck.lists()
  // A reorder comes as a map from element id to animation. Elements outside the map keep their
  // very objects, and all changes go to the deck in one call, not one update per element.
  return (
    <>
      <SlideBackgroundPanel
        slide={slide!}
        theme={theme}
        onUpdateBackground={(background) => deck.changeSlide({ background })}
        onUpdateTransition={(transition) => deck.changeSlide({ transition })}
        onChoosePicture={means.onBackgroundPicture}
      />
      <BuildOrderPanel
        slide={slide!}
        selectedIds={deck.stage.selected.get()}
        onSelect={(id) => deck.stage.select([id])}
        onReorder={(animations) =>
          deck.setElements(
            slide!.elements.map((element) =>
              animations.has(element.id)
                ? { ...element, animation: animations.get(element.id) }
                : element,
            ),
          )
        }
      />
    </>
  )
}

const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <fieldset aria-label={label} className="flex flex-wrap gap-0.5">
    {children}
  </fieldset>
)

/**
 * The icons are named for the direction of their guide line, not for the way things move. That is
 * why 'left' has a Vertical icon and 'top' a Horizontal one.
 */
const alignments: readonly (readonly [Alignment, LucideIcon, string])[] = [
  ['left', AlignStartVertical, 'Align Left'],
  ['center', AlignCenterVertical, 'Center Horizontal'],
  ['right', AlignEndVertical, 'Align Right'],
  ['top', AlignStartHorizontal, 'Align Top'],
  ['middle', AlignCenterHorizontal, 'Center Vertical'],
  ['bottom', AlignEndHorizontal, 'Align Bottom'],
]

const AlignButtons = ({ deck }: { deck: DeckControl }) => (
  <Row label="Align">
    {alignments.map(([kind, icon, label]) => (
      <IconButton
        key={kind}
        icon={icon}
        label={label}
        size="icon-sm"
        onClick={() => deck.align(kind)}
      />
    ))}
  </Row>
)

/**
 * Distributing appears from three elements on: with two, both are outer ones and there is nothing
 * between them to space out.
 */
function MultiSelectionPanel({ count }: { count: number }) {
  const deck = useDeck()
  return (
    <>
      <p>{count} elements selected</p>
      <Button variant="outline" size="sm" onClick={deck.groupSelected}>
        <Group aria-hidden /> Group
      </Button>
      <h3 className="-mb-2 text-muted-foreground text-xs">Align</h3>
      <AlignButtons deck={deck} />
      {count >= 3 && (
        <>
          <h3 className="-mb-2 text-muted-foreground text-xs">Distribute</h3>
          <Row label="Distribute">
            <IconButton
              icon={AlignHorizontalDistributeCenter}
              label="Distribute Horizontally"
              size="icon-sm"
              onClick={() => deck.align('distribute-h')}
            />
            <IconButton
              icon={AlignVerticalDistributeCenter}
              label="Distribute Vertically"
              size="icon-sm"
              onClick={() => deck.align('distribute-v')}
            />
          </Row>
        </>
      )}
    </>
  )
}

/**
 * `isOpen` is handed on as the default of the collapsible and may be left out.
 */
function Section({
  title,
  isOpen,
  children,
}: {
  title: string
  isOpen?: boolean
  children: ReactNode
}) {
  return (
    <Collapsible title={title} defaultOpen={isOpen}>
      <div className="flex flex-col gap-3 pt-2">{children}</div>
    </Collapsible>
  )
}

function ElementSections({ element, means }: { element: SlideElement; means: PictureMeans }) {
  const { type } = element
  // Only these two types offer the glass settings. A connector gets neither shadow nor animation,
  // which leaves it layers, lock and the fields of its type.
  const isGlass = type === 'shape' || type === 'text'
  return (
    <>
      <ArrangePanel element={element} />
      <TypePanel element={element} means={means} />
      {type === 'text' && (
        <Section title="Effects">
          <ControlFields element={element} controls={textEffects} />
        </Section>
      )}
      {type !== 'connector' && (
        <Section title="Shadow">
          <ShadowField element={element} />
        </Section>
      )}
      {isGlass && (
        <Section title="Glass / Backdrop">
          <GlassPanel element={element} />
        </Section>
      )}
      {type !== 'connector' && (
        <Section title="Animation" isOpen={Boolean(element.animation)}>
          <AnimationPanel element={element} />
        </Section>
      )}
    </>
  )
}

/**
 * The first word of each pair is the element's field and also the input's accessible name; the
 * second is the prefix drawn inside the input.
 */
const places = [
  ['x', 'X'],
  ['y', 'Y'],
  ['width', 'W'],
  ['height', 'H'],
  ['rotation', '°'],
] as const

function ArrangePanel({ element }: { element: SlideElement }) {
  const deck = useDeck()
  const { id, locked, type } = element
  // The first word of each entry is passed to `deck.reorder` as it stands. No id goes with it,
  // unlike the lock button, which names its element.
  const layers = [
    ['front', BringToFront, 'Bring to Front'],
    ['forward', ChevronUp, 'Move Forward'],
    ['backward', ChevronDown, 'Move Backward'],
    ['back', SendToBack, 'Send to Back'],
  ] as const
  // Connectors get no alignment buttons and no place or size. The inputs show whole numbers and 0
  // for a field that is absent, such as a rotation never set; the stored fraction stays until
  // something is typed.
  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-center justify-between">
        <Row label="Layer">
          {layers.map(([to, icon, label]) => (
            <IconButton
              key={to}
              icon={icon}
              label={label}
              size="icon-sm"
              onClick={() => deck.reorder(to)}
            />
          ))}
        </Row>
        <IconButton
          icon={locked ? Lock : LockOpen}
          label={locked ? 'Unlock' : 'Lock'}
          size="icon-sm"
          aria-pressed={locked}
          onClick={() => deck.update(id, { locked: !locked })}
        />
      </div>
      {type !== 'connector' && (
        <>
          <AlignButtons deck={deck} />
          <div className="grid grid-cols-2 gap-1.5">
            {places.map(([key, label]) => (
              <SizeInput
                key={key}
                aria-label={key}
                prefix={label}
                allowNegative={key === 'x' || key === 'y'}
                value={Math.round(element[key] ?? 0)}
                onChange={(typed) => {
                  const isSize = key === 'width' || key === 'height'
                  // Typed numbers are rounded and then held above a floor: a width of 0 becomes 1,
                  // and a place or rotation stops at -100000. There is no upper limit here.
                  const value = Math.max(isSize ? 1 : -1e5, Math.round(typed))
                  // `resizedChildren` needs the element both before and after the change, so the
                  // new one is built before it is stored. Size and children then go into the same
                  // update, which keeps a group and its contents in step. For other types the
                  // spread below gets `false` and adds nothing.
                  const next = { ...element, [key]: value }
                  deck.update(id, {
                    [key]: value,
                    // What stands in a group grows with it.
                    ...(isSize && type === 'group' && resizedChildren(element, next)),
                  })
                }}
              />
            ))}
          </div>
        </>
      )}
    </div>
  )
}

function TextButtons({ element }: { element: SlideElement }) {
  const deck = useDeck()
  const { style, id } = element
  // The weight may be a word or a number, possibly as text: '700' and 800 both count as bold.
  // 'normal' becomes NaN, which is never at least 700.
  const isBold = style.fontWeight === 'bold' || Number(style.fontWeight) >= 700
  // Copies the whole style around the change, so the other settings of the text are kept.
  const set = (change: SlideElement['style']) => deck.update(id, { style: { ...style, ...change } })
  // `change` is what a click will write, worked out at render time. A button that is on must
  // therefore be given its opposite, as bold, italic and underline do. The alignment buttons pass
  // a fixed value, so pressing the active one again changes nothing.
  const toggle = (
    icon: LucideIcon,
    label: string,
    isOn: boolean,
    change: SlideElement['style'],
  ) => (
    <IconButton
      key={label}
      icon={icon}
      label={label}
      size="icon-sm"
      aria-pressed={isOn}
      className={cn(isOn && 'bg-primary-tint text-primary')}
      onClick={() => set(change)}
    />
  )
  // Text without stored alignment counts as left and top, so one button of each set is lit for a
  // new text as well.
  const align = readText(style.textAlign, 'left')
  const vertical = readText(style.verticalAlign, 'top')
  // The decoration can hold several words, so it is searched and not compared: 'underline
  // line-through' counts as underlined.
  const isUnderlined = readText(style.textDecoration, '').includes('underline')
  return (
    <Row label="Text">
      {toggle(Bold, 'Bold', isBold, { fontWeight: isBold ? 'normal' : 'bold' })}
      {toggle(Italic, 'Italic', style.fontStyle === 'italic', {
        fontStyle: style.fontStyle === 'italic' ? 'normal' : 'italic',
      })}
      {toggle(Underline, 'Underline', isUnderlined, {
        textDecoration: isUnderlined ? 'none' : 'underline',
      })}
      {toggle(AlignLeft, 'Left', align === 'left', { textAlign: 'left' })}
      {toggle(AlignCenter, 'Center', align === 'center', { textAlign: 'center' })}
      {toggle(AlignRight, 'Right', align === 'right', { textAlign: 'right' })}
      {toggle(AlignJustify, 'Justify', align === 'justify', { textAlign: 'justify' })}
      {toggle(AlignVerticalJustifyStart, 'Top', vertical === 'top', { verticalAlign: 'top' })}
      {toggle(AlignVerticalJustifyCenter, 'Middle', vertical === 'middle', {
        verticalAlign: 'middle',
      })}
      {toggle(AlignVerticalJustifyEnd, 'Bottom', vertical === 'bottom', {
        verticalAlign: 'bottom',
      })}
    </Row>
  )
}

function TypePanel({ element, means }: { element: SlideElement; means: PictureMeans }) {
  const deck = useDeck()
  const { theme } = deck.lists()
  const { id, type, content, style } = element
  // A type without an entry in the table yields an empty list, and so no fields. The element is
  // built here once, and the cases below decide whether and where it appears.
  const fields = <ControlFields element={element} controls={controlsOf[type] ?? []} />
  // Merges into `content`, so changing a chart's type leaves its data alone, and the other way
  // round.
  const setContent = (change: SlideElement['content']) =>
    deck.update(id, { content: { ...content, ...change } })
  switch (type) {
    case 'text':
      return (
        <>
          <TextButtons element={element} />
          {fields}
        </>
      )
    case 'shape': {
      const kind = readText(content.shapeType, 'rectangle')
      // Shapes that aren't data visuals have no parts to edit and get just their ordinary fields.
      if (!dataVisuals[kind]) return fields
      // A process stores its parts under `items`, the other visuals with parts under `segments`.
      // The same name is used for reading in `PartsEditor` and for writing below.
      const parts = kind === 'process' ? 'items' : 'segments'
      // Kinds that begin with 'progress' show figures instead of a list of parts, so they leave
      // before the editor is reached.
      if (kind.startsWith('progress')) {
        return <ControlFields element={element} controls={figureControls} />
      }
      return (
        <>
          {kind === 'process' && <ControlFields element={element} controls={processControls} />}
          <PartsEditor
            element={element}
            name={parts}
            onChange={(list) => setContent({ [parts]: list })}
          />
        </>
      )
    }
    case 'image':
      // A filter preset is stored twice over: its name, so that the select can show it again, and
      // the filter text from the third place of its entry. Both are written together, because
      // changing only one would make the select and the picture disagree. A preset without such a
      // text stores an empty one.
      return (
        <>
          <Button variant="outline" size="sm" onClick={() => means.onReplaceImage(id)}>
            <ImagePlus aria-hidden /> Replace Image
          </Button>
          <Button variant="outline" size="sm" onClick={() => means.onCropImage(id)}>
            ✂️ Crop Image
          </Button>
          {fields}
          <Field label="Filter Preset">
            <Select
              options={filterPresets.map(([value, label]) => ({ value, label }))}
              value={readText(style.filterPreset, 'none')}
              onValueChange={(preset) =>
                deck.update(id, {
                  style: {
                    ...style,
                    filterPreset: preset,
                    filter: filterPresets.find(([value]) => value === preset)?.[2] ?? '',
                  },
                })
              }
            />
          </Field>
        </>
      )
    case 'chart':
      return (
        <>
          <ChartDataEditor
            chartType={readText(content.chartType, 'bar')}
            data={readChartData(content.data)}
            theme={theme}
            onTypeChange={(chartType) => setContent({ chartType })}
            onDataChange={(data) => setContent({ data })}
          />
          {fields}
        </>
      )
    case 'table':
      return (
        <>
          <TableButtons element={element} />
          {fields}
        </>
      )
    case 'group':
      // Groups skip the table of fields and get a panel for ungrouping and for their diagram data.
      return <GroupPanel element={element} />
    default:
      return fields
  }
}

/**
 * Edits the labels of a shape's parts. Each change passes on a whole new list, which `TypePanel`
 * stores under the right name.
 */
function PartsEditor({
  element,
  name,
  onChange,
}: {
  element: SlideElement
  name: 'items' | 'segments'
  onChange: (list: unknown[]) => void
}) {
  const kind = readText(element.content.shapeType, '')
  const usual = { funnel: 4, pyramid: 3, process: 3 }[kind] ?? 3
  const stored = readList(element.content[name])
  // A funnel with nothing stored shows Step 1 to Step 4, which exist only on screen. The first
  // edit stores all of them: changing the second label writes four parts, not one. A list emptied
  // to its last part counts as nothing stored, so the usual ones appear again.
  const list = stored.length
    ? stored
    : Array.from({ length: usual }, (_, i) => ({ label: `Step ${i + 1}` }))
  // A part is either an object with a `label` or the bare label itself, and both are read here.
  const label = (part: unknown) => readText((part as { label?: unknown }).label ?? part, '')
  // Clearing a label, or leaving only spaces, removes the part. Any other text replaces the label
  // and keeps the part's further fields.
  return (
    <div className="flex flex-col gap-1.5">
      {list.map((part, i) => (
        <DraftInput
          // biome-ignore lint/suspicious/noArrayIndexKey: parts have an order and no names of their own
          key={i}
          aria-label={`Part ${i + 1}`}
          value={label(part)}
          onChange={(text) =>
            onChange(
              text.trim()
                ? list.with(i, { ...(part as object), label: text })
                : list.toSpliced(i, 1),
            )
          }
        />
      ))}
      <Button
        variant="outline"
        size="sm"
        className="self-start"
        onClick={() => onChange([...list, { label: `Step ${list.length + 1}` }])}
      >
        <Plus aria-hidden /> Add
      </Button>
    </div>
  )
}

/**
 * Adds and removes rows and columns at the end of a table. Removing stops at one of each, through
 * the disabled buttons.
 */
function TableButtons({ element }: { element: SlideElement }) {
  const deck = useDeck()
  const { id, content, height } = element
  const rows = readList(content.rows).map(readList)
  // Rows may differ in length, so the widest one counts. The 1 keeps a table without rows at one
  // column, so that its first new row has a cell.
  const columns = Math.max(1, ...rows.map((row) => row.length))
  // Rows and height go into one update, so undoing or drawing never meets one without the other.
  // The column buttons leave out `high`, which keeps the height, apart from rounding it.
  const set = (next: unknown[][], high = height) =>
    deck.update(id, { content: { ...content, rows: next }, height: Math.round(high) })
  // The average height of a row. A table 200 high with four rows has a share of 50, so adding a
  // row makes it 250 and removing one makes it 150, and the rest keep their size on average. The 1
  // prevents a division by zero.
  const share = height / Math.max(1, rows.length)
  // Removing a column cuts rows to one less than the widest. With rows of three and two cells both
  // end with two, so a short row loses nothing.
  return (
    <div className="grid grid-cols-2 gap-1.5">
      <Button
        variant="outline"
        size="sm"
        onClick={() => set([...rows, Array.from({ length: columns }, () => '')], height + share)}
      >
        Add row
      </Button>
      <Button variant="outline" size="sm" onClick={() => set(rows.map((row) => [...row, '']))}>
        Add column
      </Button>
      <Button
        variant="ghost"
        size="sm"
        disabled={rows.length < 2}
        onClick={() => set(rows.slice(0, -1), height - share)}
      >
        Remove row
      </Button>
      <Button
        variant="ghost"
        size="sm"
        disabled={columns < 2}
        onClick={() => set(rows.map((row) => row.slice(0, columns - 1)))}
      >
        Remove column
      </Button>
    </div>
  )
}

function GroupPanel({ element }: { element: SlideElement }) {
  const deck = useDeck()
  const { theme } = deck.lists()
  const { id, content } = element
  // Decides between the two faces of the panel: a readable source opens the item editor, anything
  // else offers to bind the group to data.
  const source = readDataSource(content.dataSource)
  // Draws the diagram anew from its source and replaces the group's children, its size and the
  // stored source together. They must change as one, since the source is what the next edit starts
  // from. Edits made by hand to the children are lost with each rebuild. A source that yields no
  // elements changes nothing, so the group keeps its last drawing.
  const rebuild = (dataSource: SmartArtDataSource) => {
    const { elements, width, height } = generateSmartArt(dataSource, theme)
    if (elements.length) {
      deck.update(id, { width, height, content: { ...content, children: elements, dataSource } })
    }
  }
  // Asks first only if the group has something in it to lose. An empty group is bound at once, as
  // `||` never reaches the dialog.
  const bind = async () => {
    const count = childrenOf(element).length
    const isSure =
      count === 0 ||
      (await confirm({
        title: 'Make this group a diagram?',
        description: 'What stands in it is replaced by a list with three items. You can undo that.',
        confirmLabel: 'Bind to Data',
      }))
    if (isSure) rebuild({ type: 'list', items: defaultSmartArtItems('list') })
  }
  return (
    <>
      <div className="flex items-center justify-between">
        <div>
          <h3 className="font-medium">Group</h3>
          <p className="text-muted-foreground text-xs">{childrenOf(element).length} elements</p>
        </div>
        <Button variant="outline" size="sm" onClick={deck.ungroup}>
          <Ungroup aria-hidden /> Ungroup
        </Button>
      </div>
      {source ? (
        <>
          <h3 className="-mb-2 text-muted-foreground text-xs">Data Source</h3>
          <DataSourceEditor source={source} onChange={rebuild} onRefresh={() => rebuild(source)} />
        </>
      ) : (
        <Button variant="outline" size="sm" onClick={bind}>
          Bind to Data
        </Button>
      )}
    </>
  )
}

function ShadowField({ element }: { element: SlideElement }) {
  const deck = useDeck()
  const { id, style } = element
  // An absent shadow is read as an empty string, but the select knows it as 'none'. The value is
  // translated on the way in and back again in the change handler.
  const shadow = readText(style.boxShadow, '')
  // A shadow that matches no preset gets an extra option called 'Own', so the select has an entry
  // for the current value. The option goes away once a preset is chosen.
  const known = shadowPresets.some(([, value]) => value === shadow)
  return (
    <Select
      aria-label="Shadow"
      options={[
        ...shadowPresets.map(([label, value]) => ({ value: value || 'none', label })),
        ...(known ? [] : [{ value: shadow, label: 'Own' }]),
      ]}
      value={shadow || 'none'}
      onValueChange={(next) => {
        // `shadowEnabled` is set along with the shadow text: choosing 'none' stores an empty text
        // and `false`, any other choice its text and `true`.
        const boxShadow = next === 'none' ? '' : next
        deck.update(id, { style: { ...style, boxShadow, shadowEnabled: boxShadow !== '' } })
      }}
    />
  )
}

function GlassPanel({ element }: { element: SlideElement }) {
  const deck = useDeck()
  const { id, style, type } = element
  // One builder serves both preview and storing, so what a drag shows is what its release writes.
  const blurred = (backdropBlur: number) => ({ style: { ...style, backdropBlur } })
  // A preset's background is taken out of its style because a shape is coloured through `fill` and
  // a text through `backgroundColor`. The shadow is taken out too: a preset without one leaves the
  // element's own shadow and its switch as they were. The remaining fields overwrite the style
  // directly.
  return (
    <>
      <StepSlider
        label="Backdrop Blur"
        unit="px"
        min={0}
        max={30}
        value={Number(style.backdropBlur ?? 0)}
        onPreview={(next) => deck.stage.live.patch(new Map([[id, blurred(next)]]))}
        onChange={(next) => deck.update(id, blurred(next))}
      />
      <div className="flex flex-wrap gap-1.5">
        {glassPresets.map(({ label, style: { backgroundColor, boxShadow, ...glass } }) => (
          <Button
            key={label}
            variant="outline"
            size="sm"
            onClick={() =>
              deck.update(id, {
                style: {
                  ...style,
                  ...glass,
                  [type === 'shape' ? 'fill' : 'backgroundColor']: backgroundColor,
                  ...(boxShadow && { boxShadow, shadowEnabled: true }),
                },
              })
            }
          >
            {label}
          </Button>
        ))}
      </div>
    </>
  )
}

/**
 * Edits the element's animation and gives it a place in the slide's build order at the first
 * change.
 */
function AnimationPanel({ element }: { element: SlideElement }) {
  const deck = useDeck()
  const { id, animation = {} } = element
  const set = (change: ElementAnimation) => {
    // Finds the highest build order on the slide when a change is made. Elements without one count
    // as -1, so the first animation gets 0, and after orders 0 and 2 the next gets 3.
    const last = Math.max(
      -1,
      ...(deck.lists().slide?.elements ?? []).map((each) => each.animation?.buildOrder ?? -1),
    )
    // An animation that already has a place keeps it, so changing a delay doesn't move it to the
    // end.
    const buildOrder = animation.buildOrder ?? last + 1
    // `change` is spread last so that it wins over the stored fields. Choosing 'none' as the
    // entrance only replaces the type: delay, duration and place stay in the record and return
    // with the next entrance.
    deck.update(id, { animation: { ...animation, buildOrder, ...change } })
  }
  const options = (names: readonly (readonly [string, string])[]) =>
    names.map(([value, label]) => ({ value, label }))
  // Exit, delay and duration are offered only with an entrance. Their sliders have nothing to show
  // on the stage, so the preview does nothing and the value is stored on release. A delay of 0 is
  // valid and kept by `??`, while a duration of 0 is shown as 0.4 through `||`, as the slider
  // begins at 0.1.
  return (
    <>
      <Field label="Entrance">
        <Select
          options={options(entranceTypes)}
          value={animation.type ?? 'none'}
          onValueChange={(type) => set({ type })}
        />
      </Field>
      {animation.type && animation.type !== 'none' && (
        <>
          <Field label="Exit">
            <Select
              options={options(exitTypes)}
              value={animation.exitType ?? 'none'}
              onValueChange={(exitType) => set({ exitType })}
            />
          </Field>
          <StepSlider
            label="Delay"
            unit=" s"
            min={0}
            max={5}
            step={0.1}
            value={animation.delay ?? 0}
            onPreview={() => {}}
            onChange={(delay) => set({ delay })}
          />
          <StepSlider
            label="Duration"
            unit=" s"
            min={0.1}
            max={3}
            step={0.1}
            value={animation.duration || 0.4}
            onPreview={() => {}}
            onChange={(duration) => set({ duration })}
          />
        </>
      )}
    </>
  )
}
