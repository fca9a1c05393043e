/*
 * Sets the corners of a form and the weight and style of its texts. Its work is mostly
 * translation: the theme keeps the radius as CSS text and the weight as a number, while the slider
 * wants a number and the segmented control a string.
 */
import { Field } from '#core/ui/Field.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import type { PanelProps } from './DesignTab.tsx'

export function LayoutPanel({ theme, onChange }: PanelProps) {
  // A radius of '6px' is read as 6, and moving the slider to 10 writes '10px'. Text that doesn't
  // start with a number shows as 0. A stored weight other than 300, 400 or 600 matches none of the
  // options.
  const { borderRadius, fontWeight = 400, fontStyle = 'normal' } = theme
  return (
    <>
      <Field label="Round corners">
        <Slider
          aria-label="Round corners"
          min={0}
          max={28}
          value={Number.parseInt(borderRadius, 10) || 0}
          onValueChange={(value) => onChange({ borderRadius: `${value}px` })}
        />
      </Field>
      <Field label="Weight of texts">
        <SegmentedControl
          label="Weight of texts"
          value={String(fontWeight)}
          onValueChange={(weight) => onChange({ fontWeight: Number(weight) })}
          options={[
            { value: '300', label: 'Light' },
            { value: '400', label: 'Regular' },
            { value: '600', label: 'Strong' },
          ]}
        />
      </Field>
      <Field label="Style of texts">
        <SegmentedControl
          label="Style of texts"
          value={fontStyle}
          onValueChange={(style) => onChange({ fontStyle: style })}
          options={[
            { value: 'normal', label: 'Upright' },
            { value: 'italic', label: 'Italic' },
          ]}
        />
      </Field>
    </>
  )
}
