/*
 * Renders form fields from a list of control descriptions and holds the text, number and slider
 * inputs that other panels use as well. A field looks up its value in one bag of the element,
 * falls back to the control's usual value, and writes the changed bag through the deck's update.
 * Typed text passes through a draft hook first, while a moving slider patches the live stage and
 * stores only when it is let go.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { readTypedNumber, writeNumber } from '#lib/numericText.ts'
import { readText } from '#lib/read.ts'
import { useDeck } from '../editor/deckControl.ts'
import { fontOf } from '../elements/textStyle.ts'
import type { SlideElement } from '../model/slide.ts'
import { type Control, withFollowing } from './controls.ts'
import { DeckColorPicker } from './DeckColorPicker.tsx'
import { DeckFontPicker } from './DeckFontPicker.tsx'

/** The values of an element, as a table says which there are. */
export function ControlFields({
  element,
  controls,
}: {
  element: SlideElement
  controls: readonly Control[]
}) {
  // A control without a `when` is shown for every element. The key joins bag and name, since two
  // bags may hold the same name.
  return controls
    .filter(({ when = () => true }) => when(element))
    .map((control) => (
      <ControlField key={`${control.at} ${control.key}`} element={element} control={control} />
    ))
}

function ControlField({ element, control }: { element: SlideElement; control: Control }) {
  const deck = useDeck()
  const { theme } = deck.lists()
  const { id } = element
  const { key, at, label, help } = control
  const stored = element[at][key]
  // Rebuilds the whole bag with one key replaced and lets `withFollowing` have the last word on
  // it. Preview and storing both go through here, so a drag shows the same change that its release
  // will store.
  const changed = (value: unknown): Partial<SlideElement> => ({
    [at]: withFollowing(element, key, { ...element[at], [key]: value }),
  })
  const set = (value: unknown) => deck.update(id, changed(value))
  switch (control.kind) {
    case 'slider': {
      const { range, usual, unit, share } = control
      const [min, max, step = 1] = range
      // A share is stored as a fraction but shown in percent, and its `usual` is given in percent
      // too: a usual of 80 becomes 0.8 here and 80 again below. Rounding removes floating-point
      // noise, as 0.29 * 100 gives 28.999999999999996.
      const plain = Number(stored ?? (share ? usual / 100 : usual))
      const value = share ? Math.round(plain * 100) : plain
      const toStored = (next: number) => (share ? next / 100 : next)
      return (
        <StepSlider
          {...{ label, value, min, max, step, unit }}
          onPreview={(next) => deck.stage.live.patch(new Map([[id, changed(toStored(next))]]))}
          onChange={(next) => set(toStored(next))}
        />
      )
    }
    case 'switch':
      // The usual state counts only while nothing is stored. After that, just a stored `true` is
      // on.
      return (
        <Switch
          label={label}
          checked={stored === undefined ? Boolean(control.usual) : stored === true}
          onCheckedChange={set}
        />
      )
    case 'text':
      return (
        <Field label={label} help={help}>
          <DraftInput
            value={readText(stored, control.usual ?? '')}
            placeholder={control.placeholder}
            onChange={set}
          />
        </Field>
      )
    case 'number':
      // With a `least` of 8, a typed 3 is stored as 8. Without one the number is compared with
      // itself and passes unchanged.
      return (
        <Field label={label}>
          <SizeInput
            value={Number(stored ?? control.usual)}
            onChange={(next) => set(Math.max(control.least ?? next, next))}
          />
        </Field>
      )
    case 'select':
      return (
        <Field label={label}>
          <Select
            options={control.options.map(([value, name]) => ({ value, label: name }))}
            value={readText(stored, control.usual)}
            onValueChange={set}
          />
        </Field>
      )
    case 'color':
      return (
        <Field label={label}>
          <DeckColorPicker value={readText(stored, control.usual)} onChange={set} theme={theme} />
        </Field>
      )
    case 'font':
      return (
        <Field label={label}>
          <DeckFontPicker
            value={fontOf({ fontFamily: stored }, control.usual)}
            onChange={set}
            theme={theme}
          />
        </Field>
      )
  }
}

export function DraftInput({
  value,
  onChange,
  ...props
}: {
  value: string
  onChange: (text: string) => void
  placeholder?: string
  'aria-label'?: string
}) {
  // The draft's handler takes an event-like object, while `Input` reports bare text, so the text
  // is wrapped below.
  const draft = useDraft(value, onChange)
  return (
    <Input
      {...props}
      value={draft.value}
      onBlur={draft.onBlur}
      onValueChange={(text) => draft.onChange({ target: { value: text } })}
    />
  )
}

interface SizeInputProps {
  value: number
  onChange: (value: number) => void
  prefix?: string
  allowNegative?: boolean
  'aria-label'?: string
}

/** A place or a size, which holds once it is typed: nothing jumps to the first of its digits. */
export function SizeInput({ value, onChange, ...props }: SizeInputProps) {
  const draft = useDraft(String(value), (text) => {
    const next = Number(text)
    // `Number('')` is 0, so an emptied field has to be refused by name. A lone minus sign gives
    // NaN and is refused as well, which keeps the caller's value as it was.
    if (text !== '' && Number.isFinite(next)) onChange(next)
  })
  return (
    <NumericInput
      {...props}
      noFormat
      value={draft.value}
      onChange={(text) => draft.onChange({ target: { value: text } })}
      onLeave={draft.onBlur}
    />
  )
}

interface FigureInputProps {
  value: number | undefined
  /** Nothing for an emptied field. */
  onChange: (value: number | undefined) => void
  placeholder?: string
  'aria-label'?: string
}

/** A figure as the workspace writes it. One that can't be read leaves what there was. */
export function FigureInput({ value, onChange, ...props }: FigureInputProps) {
  const { locale } = useNotation()
  return (
    <DraftInput
      {...props}
      value={value === undefined ? '' : writeNumber(String(value), locale)}
      onChange={(text) => {
        const { number, problem } = readTypedNumber(text, locale, {
          decimals: true,
          negative: true,
        })
        // No problem and no number means that the field was emptied, which the caller gets as
        // `undefined`.
        if (!problem) onChange(number ? Number(number) : undefined)
      }}
    />
  )
}

interface StepSliderProps {
  label: string
  value: number
  min: number
  max: number
  step?: number
  unit?: string
  /** Shows a value that isn't stored yet. */
  onPreview: (value: number) => void
  onChange: (value: number) => void
}

/** A slider whose whole way is one change: what it passes is seen and not stored. */
export function StepSlider(props: StepSliderProps) {
  const { label, value, unit = '', onPreview, onChange, ...range } = props
  // Holds the position during a drag and is `undefined` at rest, when the stored value shows. The
  // `??` below matters, as 0 is a real position.
  const [moving, setMoving] = useState<number>()
  const shown = moving ?? value
  // The heading is cut to two decimals, so 0.30000000000000004 reads as 0.3.
  return (
    <Field label={`${label} (${Math.round(shown * 100) / 100}${unit})`}>
      <Slider
        {...range}
        aria-label={label}
        showsValue={false}
        value={shown}
        onValueChange={(next) => {
          setMoving(next)
          onPreview(next)
        }}
        onValueCommitted={(next) => {
          setMoving(undefined)
          onChange(next)
        }}
      />
    </Field>
  )
}
