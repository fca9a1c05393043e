/*
 * Lets someone pick a colour by area, slider, text or swatch, and keeps the latest choices on the
 * device. While the pointer is down, preview holds a draft and reports it through onPreview. Once
 * something is settled, every way ends in choose, which drops the draft, records the colour and
 * calls onChange. With no draft, the panel shows the value it is given, so the owner has to pass
 * the chosen colour back in.
 */
import { Ban } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { deviceRecord, useDeviceRecord } from '#core/data/deviceRecord.ts'
import { ColorSwatch } from '#core/ui/AdvancedColorPicker.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { readList } from '#lib/read.ts'
import { cssColor, formatColorText, parseColor } from '../elements/colors.ts'
import { fromHsv, toHsv } from './hsv.ts'
import { SaturationValueArea } from './SaturationValueArea.tsx'

export interface ColorPickerPanelProps {
  value: string | null | undefined
  /**
   * Called once for each settled choice, not during a drag.
   */
  onChange: (color: string) => void
  /** While the pointer is down, before it is chosen. */
  onPreview?: (color: string) => void
  showAlpha?: boolean
  title?: string
  /**
   * Where the controls stand when the value is missing or can't be read. It isn't chosen by
   * itself.
   */
  defaultColor?: string
  /** Under which the device keeps what was chosen last for one purpose. */
  recentKey?: string
  swatches?: readonly string[]
  /** Whether there may be none at all. */
  canBeNone?: boolean
}

/**
 * Eighteen colours, which fill two rows of the grid of nine columns.
 */
const usualSwatches = [
  '#0f172a',
  '#64748b',
  '#ffffff',
  '#ef4444',
  '#f97316',
  '#f59e0b',
  '#22c55e',
  '#14b8a6',
  '#3b82f6',
  '#6366f1',
  '#8b5cf6',
  '#ec4899',
  '#fef3c7',
  '#dcfce7',
  '#dbeafe',
  '#fce7f3',
  '#f3e8ff',
  '#fee2e2',
]
/**
 * Exactly one row of the same grid.
 */
const mostRecent = 9

/**
 * One record for each key, shared by all panels on the page, so that panels with the same key work
 * on the same list.
 */
const recents = new Map<string, ReturnType<typeof openRecent>>()
const openRecent = (key: string) =>
  deviceRecord<string[]>({
    key,
    // What the device holds may have any form, so entries that aren't strings are left out and the
    // list is cut to length.
    read: (stored) =>
      readList(stored)
        .filter((color): color is string => typeof color === 'string')
        .slice(0, mostRecent),
  })
function recentOf(key: string) {
  const record = recents.get(key) ?? openRecent(key)
  recents.set(key, record)
  return record
}

/** Any colour, and how much of it shows. */
export function ColorPickerPanel({
  value,
  onChange,
  onPreview,
  showAlpha = true,
  title = 'Color',
  defaultColor = '#3b82f6',
  recentKey = 'slatewell-recent-colors',
  swatches = usualSwatches,
  canBeNone,
}: ColorPickerPanelProps) {
  const record = useMemo(() => recentOf(recentKey), [recentKey])
  const recent = useDeviceRecord(record)
  const fallback = parseColor(defaultColor, { r: 59, g: 130, b: 246, a: 1 })
  // Set only between the first preview and the choice. It keeps hue, saturation and brightness
  // rather than a colour text, because grey and black have no hue to read back: a drag through
  // them would otherwise jump to red.
  const [draft, setDraft] = useState<{ h: number; s: number; v: number; a: number }>()
  /** What the pointer reached, which the page may not have drawn yet. */
  const latest = useRef(draft)
  // Undefined while nobody is editing the text. An empty string is an edit too and keeps the field
  // empty.
  const [typed, setTyped] = useState<string>()
  const stored = parseColor(value, fallback)
  const current = draft ?? { ...toHsv(stored), a: stored.a }
  // Where opacity isn't offered, the text is made fully opaque, even if the value came with some
  // transparency.
  const textOf = ({ a, ...hsv }: typeof current) => formatColorText(fromHsv(hsv, showAlpha ? a : 1))
  // Clears draft and typed text first, so the panel follows the value again. The colour moves to
  // the front of the recent ones without being doubled: choosing c from [a, b, c] gives [c, a, b],
  // and a tenth colour pushes out the oldest.
  const choose = (color: string) => {
    latest.current = undefined
    setDraft(undefined)
    setTyped(undefined)
    record.set([color, ...recent.filter((other) => other !== color)].slice(0, mostRecent))
    onChange(color)
  }
  // Builds on latest and not on the draft, since a drag keeps calling the function from the render
  // in which it began, where the draft is out of date. The change may name only some parts: a new
  // hue leaves saturation, brightness and opacity as they were.
  const preview = (change: Partial<typeof current>) => {
    const next = { ...(latest.current ?? current), ...change }
    latest.current = next
    setDraft(next)
    onPreview?.(textOf(next))
  }
  // Runs on Enter and on leaving the field. After Enter has chosen, typed is undefined, so the
  // blur that follows doesn't choose a second time.
  const takeTyped = () => {
    const color = typed?.trim()
    // Accepted only if cssColor gives the text back unchanged. Anything else is discarded, and the
    // field returns to the current colour.
    if (color && cssColor(color, '') === color) choose(color)
    else setTyped(undefined)
  }
  // The text field shows what is being typed, else the draft as text, else the value just as it
  // was given. The slider previews while it moves and chooses on commit, with the committed
  // opacity put over the current colour.
  return (
    <fieldset aria-label={title} className="flex w-68 flex-col gap-3">
      <SaturationValueArea
        h={current.h}
        s={current.s}
        v={current.v}
        onChange={preview}
        onDone={() => {
          // Read from the ref, because the drag still holds this function from the render in which
          // it began.
          if (latest.current) choose(textOf(latest.current))
        }}
      />
      {showAlpha && (
        <Slider
          aria-label="Opacity"
          min={0}
          max={1}
          step={0.01}
          format={{ style: 'percent' }}
          value={current.a}
          onValueChange={(a) => preview({ a })}
          onValueCommitted={(a) => choose(textOf({ ...current, a }))}
        />
      )}
      <div className="flex items-center gap-2">
        <Input
          aria-label="Colour as text"
          spellCheck={false}
          className="min-w-0 flex-1 font-mono"
          value={typed ?? (draft || !value ? textOf(current) : value)}
          onValueChange={setTyped}
          onBlur={takeTyped}
          onKeyDown={(event) => {
            // Keeps typing from reaching key handlers further up.
            event.stopPropagation()
            if (event.key === 'Enter') takeTyped()
          }}
        />
        {canBeNone && (
          <Button variant="outline" onClick={() => choose('transparent')}>
            <Ban aria-hidden /> None
          </Button>
        )}
      </div>
      <div className="grid grid-cols-9 gap-1.5">
        {swatches.map((color) => (
          <ColorSwatch
            key={color}
            color={cssColor(color)}
            isSelected={value === color}
            onClick={() => choose(color)}
          />
        ))}
      </div>
      {recent.length > 0 && (
        <div>
          <p className="mb-1.5 text-muted-foreground text-xs">Recent</p>
          <div className="grid grid-cols-9 gap-1.5">
            {recent.map((color) => (
              <ColorSwatch
                key={color}
                color={cssColor(color)}
                isSelected={value === color}
                onClick={() => choose(color)}
              />
            ))}
          </div>
        </div>
      )}
    </fieldset>
  )
}
