/*
 * Edits what is drawn behind a form, with controls that change with the kind of background.
 * Nothing is held here: each control reads the theme and reports changed fields through onChange.
 * Gradients and pictures share the one field backgroundValue, as gradient text or as the value of
 * an uploaded picture, so backgroundType tells how to read it.
 */
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { Field } from '#core/ui/Field.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { type Gradient, gradientText, readGradient } from '#lib/forms/theme.ts'
import type { PanelProps } from './DesignTab.tsx'
import { PictureUpload } from './PictureUpload.tsx'

/**
 * Stands in wherever the stored value can't be read as a gradient, for instance when none was set
 * yet.
 */
const usualGradient: Gradient = { angle: 135, from: '#eef2ff', to: '#fdf2f8' }

/** What lies behind the questions: a colour, a gradient or a picture. */
export function BackgroundPanel({ theme, onChange }: PanelProps) {
  const { backgroundType, backgroundColor, backgroundValue, backgroundBrightness = 100 } = theme
  const gradient = readGradient(backgroundValue) ?? usualGradient
  // Merges one changed part into the whole gradient, since it is stored as a single text. Moving
  // the angle from 135 to 90 writes 90 together with both present colours.
  const write = (values: Partial<Gradient>) =>
    onChange({ backgroundValue: gradientText({ ...gradient, ...values }) })
  // Kind and value must change in one call, or a picture's value would be left under the kind
  // "gradient". Choosing a gradient writes its text at once, even if no colour was touched; the
  // other kinds clear the value. Colour and brightness aren't part of the call, so they outlast
  // the switch.
  const choose = (type: string) =>
    onChange({
      backgroundType: type,
      backgroundValue: type === 'gradient' ? gradientText(gradient) : undefined,
    })
  return (
    <>
      <SegmentedControl
        label="Kind of background"
        value={backgroundType}
        onValueChange={choose}
        options={[
          { value: 'solid', label: 'Colour' },
          { value: 'gradient', label: 'Gradient' },
          { value: 'image', label: 'Picture' },
        ]}
      />
      <Field
        layout="row"
        label="Colour"
        help={backgroundType === 'solid' ? undefined : 'Decides whether words are dark or light.'}
      >
        <ColorButton
          label="Colour"
          value={backgroundColor}
          onChange={(color) => onChange({ backgroundColor: color })}
        />
      </Field>
      {backgroundType === 'gradient' && (
        <>
          <Field layout="row" label="From">
            <ColorButton label="From" value={gradient.from} onChange={(from) => write({ from })} />
          </Field>
          <Field layout="row" label="To">
            <ColorButton label="To" value={gradient.to} onChange={(to) => write({ to })} />
          </Field>
          <Field label="Angle">
            <Slider
              aria-label="Angle"
              min={0}
              max={360}
              value={gradient.angle}
              onValueChange={(angle) => write({ angle })}
            />
          </Field>
        </>
      )}
      {backgroundType === 'image' && (
        <PictureUpload
          value={backgroundValue}
          mostMB={5}
          noun="Image"
          extension="jpg"
          onChange={(address) => onChange({ backgroundValue: address })}
        />
      )}
      {backgroundType !== 'solid' && (
        <Field label="Brightness">
          <Slider
            aria-label="Brightness"
            min={20}
            max={150}
            value={backgroundBrightness}
            onValueChange={(value) => onChange({ backgroundBrightness: value })}
          />
        </Field>
      )}
    </>
  )
}
