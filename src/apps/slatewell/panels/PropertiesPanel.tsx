/*
 * Shows the settings of the selected elements and writes changes back through the board. The first
 * selected element supplies the values on display, while style changes go through a shared command
 * and live previews cover the whole selection. Content, place, picture, tags and link appear only
 * when a single element is selected. Sliders preview on the stage and save on release; typed
 * fields keep their text locally until it is confirmed or left. The picture panel imports two
 * components from here and is imported in turn, which works because both sides use each other only
 * while rendering.
 */
import { ExternalLink, Link2, Pencil, Plus, X } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { fonts } from '#core/fonts/fonts.ts'
import { useValue } from '#core/stage/value.ts'
import { Button } from '#core/ui/Button.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { readList, readText } from '#lib/read.ts'
import { safeLink } from '#lib/richText/safeLink.ts'
import { useBoard } from '../board/boardContext.ts'
import { changeStyle, kindName, moveTo } from '../board/selectionCommands.ts'
import { resized } from '../board/useBoardControl.ts'
import { ColorField } from '../colorPicker/ColorField.tsx'
import { cssColor } from '../elements/colors.ts'
import { widgetTypes } from '../elements/kinds.ts'
import { dashes, fillPatterns, lookOf } from '../elements/look.ts'
import { isShape } from '../elements/shapeParts.ts'
import type { BoardElement } from '../records/elements.ts'
import { BoardPanel } from './BoardPanel.tsx'
import { WidgetContentEditor } from './ContentEditor.tsx'
import { ImageAdjustPanel } from './ImageAdjustPanel.tsx'
import { stylePresets } from './stylePresets.ts'
import { FontSizeStepper } from './textControls.tsx'

/** Everything about what is selected. */
export function PropertiesPanel({ onClose }: { onClose: () => void }) {
  const board = useBoard()
  // The result is not used: the call is there to render again when the selected value changes. The
  // elements themselves are read from the stage just after.
  useValue(board.stage.selected)
  const selection = board.stage.selection()
  // Undefined when nothing is selected, which leads to the hint text. Its id is the key of the
  // settings below, so another first element mounts them afresh and half-typed text does not carry
  // over to it.
  const [first] = selection
  return (
    <BoardPanel
      title={
        selection.length > 1
          ? `${selection.length} elements`
          : first
            ? kindName(first)
            : 'Properties'
      }
      onClose={onClose}
    >
      {first ? (
        <Properties key={first.id} element={first} isOne={selection.length === 1} />
      ) : (
        <p className="text-muted-foreground">
          Select something on the board to see what it is made of.
        </p>
      )}
    </BoardPanel>
  )
}

/**
 * Makes select options whose labels are readable forms of the stored values: "pulse" is shown as
 * "Pulse". Only the first hyphen becomes a space, and the values must not be empty, since the
 * first character is taken without a check.
 */
const named = (values: readonly string[]) =>
  values.map((value) => ({
    value,
    label: value[0]!.toUpperCase() + value.slice(1).replace('-', ' '),
  }))

/**
 * These words are stored in the style as they stand; "none" is a stored value like the others.
 */
const animations = ['none', 'pulse', 'bounce', 'shake', 'spin', 'glow', 'float', 'wiggle']

/**
 * With several elements selected, this one is the first of them, and its type decides which shape
 * settings are offered.
 */
function Properties({ element, isOne }: { element: BoardElement; isOne: boolean }) {
  const board = useBoard()
  const { style, type } = element
  // The controls mostly show values from this look, which is worked out from the element, while
  // changes write to the raw style keys.
  const look = lookOf(element)
  // Shapes alone get the pattern and gradient settings.
  const isOutlined = isShape(type)
  // These types show the card and border colours of the theme when they have no fill or outline of
  // their own. The fallback is for display and is not written to the style.
  const isCard = widgetTypes.has(type) || ['frame', 'note', 'table'].includes(type)
  // Takes the keys to change and leaves the rest of the style to changeStyle. Some controls send
  // two keys together: picking a plain fill also sets fillType to solid, which ends a gradient,
  // and picking a line style also turns the dashed key off. A preset is spread after its solid
  // fillType, so a preset that names its own fillType wins.
  const set = (change: BoardElement['style']) => changeStyle(board, change)
  // Builds a labelled slider for one style key. The range is given as lowest, highest and an
  // optional step that defaults to 1, so [0.05, 1, 0.05] moves in twentieths. The preview patches
  // every selected element with its own style plus the new value, so their other differences
  // remain visible.
  const slider = (
    key: string,
    label: string,
    value: number,
    [min, max, step = 1]: readonly number[],
  ) => (
    <Field label={label}>
      <StyleSlider
        label={label}
        value={value}
        min={min!}
        max={max!}
        step={step}
        onPreview={(next) =>
          board.stage.live.patch(
            new Map(
              board.stage
                .selection()
                .map((each) => [each.id, { style: { ...each.style, [key]: next } }]),
            ),
          )
        }
        onChange={(next) => {
          // Saved first and cleared second, so that the stage does not return to the old value in
          // between.
          set({ [key]: next })
          board.stage.live.clear()
        }}
      />
    </Field>
  )
  return (
    <div className="flex flex-col gap-3">
      {isOne && <WidgetContentEditor element={element} />}
      <PropertySection title="Style" defaultOpen>
        <div className="grid grid-cols-6 gap-1.5">
          {stylePresets.map(({ id, name, style: preset }) => (
            <button
              key={id}
              type="button"
              title={name}
              aria-label={name}
              className="h-7 rounded-md border-2"
              style={{
                background: cssColor(preset.fill),
                borderColor: preset.stroke,
                opacity: preset.opacity,
              }}
              onClick={() => set({ fillType: 'solid', ...preset })}
            />
          ))}
        </div>
        <Field label="Fill">
          <ColorField
            title="Fill"
            value={readText(style.fill, '') || (isCard ? 'hsl(var(--card))' : '')}
            defaultColor="#ffffff"
            canBeNone
            onChange={(fill) => set({ fill, fillType: 'solid' })}
          />
        </Field>
        <Field label="Outline">
          <ColorField
            title="Outline"
            value={readText(style.stroke, '') || (isCard ? 'hsl(var(--border))' : '')}
            defaultColor="#3b82f6"
            canBeNone
            onChange={(stroke) => set({ stroke })}
          />
        </Field>
        {slider('strokeWidth', 'Width of the outline', look.strokeWidth, [1, 20])}
        <Field label="Line">
          <Select
            options={named(dashes)}
            value={look.strokeDash}
            onValueChange={(strokeDash) => set({ strokeDash, dashed: false })}
          />
        </Field>
        {isOutlined && (
          <>
            <Field label="Pattern">
              <Select
                options={named(fillPatterns)}
                value={look.fillPattern}
                onValueChange={(fillPattern) => set({ fillPattern })}
              />
            </Field>
            <Field label="Gradient">
              <Select
                options={[
                  { value: 'solid', label: 'None' },
                  { value: 'linear', label: 'Linear' },
                  { value: 'radial', label: 'Radial' },
                ]}
                value={look.fillType}
                onValueChange={(fillType) => set({ fillType })}
              />
            </Field>
            {look.fillType !== 'solid' && (
              <div className="grid grid-cols-2 gap-2">
                <ColorField
                  title="From"
                  value={readText(style.gradientFrom, '#3b82f6')}
                  onChange={(gradientFrom) => set({ gradientFrom })}
                />
                <ColorField
                  title="To"
                  value={readText(style.gradientTo, '#8b5cf6')}
                  onChange={(gradientTo) => set({ gradientTo })}
                />
              </div>
            )}
          </>
        )}
        {type === 'rectangle' &&
          slider('borderRadius', 'Round corners', look.borderRadius, [0, 60])}
        {type === 'star' && slider('starPoints', 'Points', look.starPoints, [3, 16])}
        {type === 'hexagon' && slider('sides', 'Sides', look.sides, [3, 12])}
        {slider('opacity', 'Opacity', look.opacity, [0.05, 1, 0.05])}
        <Switch
          label="Shadow"
          checked={style.shadowEnabled === true}
          onCheckedChange={(shadowEnabled) => set({ shadowEnabled })}
        />
      </PropertySection>
      <PropertySection title="Text">
        <Field label="Font">
          <Select
            options={fonts.map(({ name }) => ({ value: name, label: name }))}
            value={readText(style.fontFamily, 'Inter')}
            onValueChange={(fontFamily) => set({ fontFamily })}
          />
        </Field>
        <Field label="Size">
          <FontSizeStepper currentSize={look.fontSize} onChange={(fontSize) => set({ fontSize })} />
        </Field>
        <Field label="Colour">
          <ColorField
            title="Text colour"
            value={readText(style.fontColor, '')}
            defaultColor="#1e293b"
            onChange={(fontColor) => set({ fontColor })}
          />
        </Field>
        <Field label="Height">
          <Select
            options={named(['top', 'middle', 'bottom'])}
            value={look.verticalAlign}
            onValueChange={(verticalAlign) => set({ verticalAlign })}
          />
        </Field>
      </PropertySection>
      {isOne && <Placement element={element} />}
      {isOne && type === 'ellipse' && <ImageAdjustPanel element={element} />}
      <PropertySection title="Movement">
        <Select
          options={named(animations)}
          value={look.animation}
          onValueChange={(animation) => set({ animation })}
          aria-label="Movement"
        />
        <Switch
          label="Mirror sideways"
          checked={look.flipX}
          onCheckedChange={(flipX) => set({ flipX })}
        />
        <Switch
          label="Mirror upside down"
          checked={look.flipY}
          onCheckedChange={(flipY) => set({ flipY })}
        />
      </PropertySection>
      {isOne && <Notes element={element} />}
    </div>
  )
}

/**
 * Value is the saved one; the range properties are passed straight on to the slider.
 */
interface StyleSliderProps {
  label: string
  value: number
  min: number
  max: number
  step: number
  /**
   * Called at each step of a pull, for showing the value without saving it.
   */
  onPreview: (value: number) => void
  /**
   * Called when the pull is let go, with the final value.
   */
  onChange: (value: number) => void
}

/** One pull of a slider is one change. */
export function StyleSlider({ label, value, onPreview, onChange, ...range }: StyleSliderProps) {
  // The value under the thumb during a pull. It is needed because the saved value does not move
  // until release, and the thumb would otherwise be held at the old place.
  const [pulled, setPulled] = useState<number>()
  return (
    <Slider
      aria-label={label}
      {...range}
      value={pulled ?? value}
      onValueChange={(next) => {
        setPulled(next)
        onPreview(next)
      }}
      onValueCommitted={(next) => {
        // Gives the thumb back to the saved value and then reports the final one, which the caller
        // is expected to store.
        setPulled(undefined)
        onChange(next)
      }}
    />
  )
}

interface PropertySectionProps {
  title: string
  defaultOpen?: boolean
  children: ReactNode
}

/**
 * A titled part that can be folded, closed at first unless the caller says otherwise. The picture
 * panel uses it too, so its sections look the same as these.
 */
export const PropertySection = ({ title, defaultOpen = false, children }: PropertySectionProps) => (
  <Collapsible title={title} defaultOpen={defaultOpen}>
    <div className="flex flex-col gap-3 pt-2 pb-1">{children}</div>
  </Collapsible>
)

function Placement({ element }: { element: BoardElement }) {
  const board = useBoard()
  // The keys are kept as literal types, so that reading them from the element is known to give a
  // number.
  const fields = [
    { key: 'x', label: 'X' },
    { key: 'y', label: 'Y' },
    { key: 'width', label: 'Width' },
    { key: 'height', label: 'Height' },
    { key: 'rotation', label: 'Rotation' },
  ] as const
  return (
    <PropertySection title="Place and size">
      <div className="grid grid-cols-2 gap-2">
        {fields.map(({ key, label }) => (
          <Field key={key} label={label}>
            <PlaceInput
              value={element[key]}
              onChange={(typed) => {
                const isSize = key === 'width' || key === 'height'
                // Brings a typed number into range. A width or height is at least 1, so 0 becomes
                // 1. A rotation is wrapped into 0 up to but not including 360: -90 becomes 270,
                // 450 becomes 90 and 360 becomes 0. The second remainder is needed because the
                // first keeps the minus sign in JavaScript. A position is taken as typed.
                const value = isSize
                  ? Math.max(1, typed)
                  : key === 'rotation'
                    ? ((typed % 360) + 360) % 360
                    : typed
                // A frame takes along what lies in it, and the points of a line go with its box.
                if (key === 'x' || key === 'y') {
                  // Only the typed axis is handed over; the other is left out.
                  moveTo(board, new Map([[element.id, { [key]: value }]]))
                } else if (isSize) {
                  // The element as it would be with the new size. resized gets the old and the new
                  // box and returns what else has to change, which is saved in the same update as
                  // the size.
                  const box = { ...element, [key]: value }
                  board.update(element.id, { [key]: value, ...resized(element, box) })
                } else board.update(element.id, { [key]: value })
              }}
            />
          </Field>
        ))}
      </div>
    </PropertySection>
  )
}

/**
 * A number field that saves on leaving and not at each key, so that half-typed numbers such as "-"
 * or "1" on the way to "120" do not move the element.
 */
function PlaceInput({ value, onChange }: { value: number; onChange: (value: number) => void }) {
  // Undefined while nothing has been typed; the field then shows the saved value rounded to one
  // decimal, so 12.34 reads 12.3.
  const [text, setText] = useState<string>()
  return (
    <NumericInput
      allowNegative
      noFormat
      value={text ?? String(Math.round(value * 10) / 10)}
      onChange={setText}
      onLeave={() => {
        const typed = Number(text)
        // An untouched field has no text, so passing through does not save the rounded number over
        // the exact one. The trim check is needed because Number turns an empty text into 0, and
        // emptying the field should not count as typing 0. Text that is no finite number, or
        // equals the saved value, is dropped as well.
        if (text?.trim() && Number.isFinite(typed) && typed !== value) onChange(typed)
        // Returns the field to the saved value, whether or not something was reported.
        setText(undefined)
      }}
    />
  )
}

/** Words under which it is found, and where it leads. */
function Notes({ element }: { element: BoardElement }) {
  const board = useBoard()
  // Tags and link live in the content beside the element's other data, so that data is passed
  // along with each change.
  const merge = (change: object) =>
    board.update(element.id, { content: { ...element.content, ...change } })
  // The content is loosely typed, so entries that are not strings are left out. They are also gone
  // from the content after the next change to the tags, because the filtered list is what gets
  // written.
  const tags = readList(element.content.tags).filter(
    (tag): tag is string => typeof tag === 'string',
  )
  return (
    <PropertySection title="Tags and link">
      <TagEditor tags={tags} onUpdate={(next) => merge({ tags: next })} />
      <LinkEditor url={readText(element.content.link, '')} onUpdate={(link) => merge({ link })} />
    </PropertySection>
  )
}

/**
 * Chosen by position and repeated from the start: with six colours, the seventh tag has index 6
 * and gets the first colour again. Removing a tag therefore shifts the colours of those after it.
 */
const tagColors = ['#dbeafe', '#dcfce7', '#fef3c7', '#fce7f3', '#f3e8ff', '#ffedd5']

function TagEditor({
  tags,
  onUpdate,
}: {
  tags: readonly string[]
  /**
   * Gets the whole new list, not just the tag that was added or removed.
   */
  onUpdate: (tags: string[]) => void
}) {
  const [text, setText] = useState('')
  // Used by both the Enter key and the button. Tags are trimmed and put in lower case before
  // comparing, so " Urgent " is stored as "urgent" and is not added again if it is there. The
  // field is emptied in either case. Since the tag text is also the React key and the way a tag is
  // removed, repeated tags must stay out of the list.
  const add = () => {
    const tag = text.trim().toLowerCase()
    if (tag && !tags.includes(tag)) onUpdate([...tags, tag])
    setText('')
  }
  return (
    <div className="flex flex-col gap-2">
      {tags.length > 0 && (
        <ul className="flex flex-wrap gap-1">
          {tags.map((tag, i) => (
            <li
              key={tag}
              className="flex items-center gap-1 rounded-full py-0.5 pr-1 pl-2 text-slate-800 text-xs"
              style={{ background: tagColors[i % tagColors.length] }}
            >
              {tag}
              <button
                type="button"
                aria-label={`Remove ${tag}`}
                onClick={() => onUpdate(tags.filter((each) => each !== tag))}
              >
                <X aria-hidden className="size-3" />
              </button>
            </li>
          ))}
        </ul>
      )}
      <div className="flex gap-1.5">
        <Input
          aria-label="New tag"
          placeholder="Add tag..."
          value={text}
          onValueChange={setText}
          onKeyDown={(event) => event.key === 'Enter' && add()}
          className="min-w-0 flex-1"
        />
        <Button
          variant="outline"
          size="icon"
          aria-label="Add tag"
          disabled={!text.trim()}
          onClick={add}
        >
          <Plus aria-hidden />
        </Button>
      </div>
    </div>
  )
}

/**
 * Switches between showing a link and typing one. Without a link the input is always shown; with
 * one, it appears after the pencil is pressed.
 */
function LinkEditor({ url, onUpdate }: { url: string; onUpdate: (url: string) => void }) {
  // Undefined means that nobody is typing. An empty text is something else: the user has cleared
  // the input and is still editing, so the view below must not come back.
  const [typed, setTyped] = useState<string>()
  // Only an address that safeLink returns becomes something to click; otherwise the stored text is
  // shown as plain words. The clickable label leaves out the web scheme and stops after 30
  // characters, but the full address is what opens.
  const address = safeLink(url)
  if (url && typed === undefined) {
    return (
      <div className="flex items-center gap-1">
        <Link2 aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        {address ? (
          <a
            href={address}
            target="_blank"
            rel="noopener noreferrer"
            className="flex min-w-0 flex-1 items-center gap-1 truncate text-primary hover:underline"
          >
            {url.replace(/^https?:\/\//, '').slice(0, 30)}
            <ExternalLink aria-hidden className="size-3" />
          </a>
        ) : (
          <span className="min-w-0 flex-1 truncate text-muted-foreground">{url}</span>
        )}
        <IconButton icon={Pencil} label="Edit link" size="icon-sm" onClick={() => setTyped(url)} />
        <IconButton icon={X} label="Remove link" size="icon-sm" onClick={() => onUpdate('')} />
      </div>
    )
  }
  // Saves the trimmed text and leaves editing. Blank text saves nothing, so confirming an emptied
  // input with Enter keeps the old link; taking a link away is done with the remove button, which
  // reports an empty text.
  const take = () => {
    if (typed?.trim()) onUpdate(typed.trim())
    setTyped(undefined)
  }
  return (
    <div className="flex gap-1.5">
      <Input
        aria-label="Link"
        placeholder="https://..."
        value={typed ?? ''}
        onValueChange={setTyped}
        onKeyDown={(event) => {
          if (event.key === 'Enter') take()
          // Drops what was typed. A stored link comes back into view, and without one the input is
          // simply empty again.
          if (event.key === 'Escape') setTyped(undefined)
        }}
        className="min-w-0 flex-1"
      />
      <Button variant="outline" disabled={!typed?.trim()} onClick={take}>
        Add
      </Button>
    </div>
  )
}
