/*
 * Shows an icon's look as a row of controls and holds no state of its own. Values come from the
 * style passed in, and a change goes back to the caller, who merges it and renders again. The same
 * controls can therefore edit the look of all icons or that of a single one.
 */
import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { colorModes, type IconStyle } from './iconStyles.ts'

interface StyleControlsProps {
  style: IconStyle
  /**
   * Gets just the field that changed, such as { opacity: 0.5 }, so the caller must lay it over the
   * style it holds.
   */
  onChange: (changed: Partial<IconStyle>) => void
}

/**
 * Corners count for a filled ground other than a circle; a squircle adds 4, so 24 becomes 28px.
 * Opacity stays a fraction: 0.85 is shown as 85%.
 */
export function StyleControls({ style, onChange }: StyleControlsProps) {
  return (
    <>
      <Field label="Ground">
        <Select
          value={style.backgroundShape}
          onValueChange={(backgroundShape) => onChange({ backgroundShape })}
          options={[
            { value: 'none', label: 'None' },
            { value: 'circle', label: 'Circle' },
            { value: 'squircle', label: 'Squircle' },
            { value: 'square', label: 'Square' },
          ]}
        />
      </Field>
      <Switch
        label="Filled"
        checked={style.backgroundFill}
        onCheckedChange={(backgroundFill) => onChange({ backgroundFill })}
      />
      <Field label="Corners">
        <Slider
          aria-label="Corners"
          max={24}
          value={style.cornerRadius}
          onValueChange={(cornerRadius) => onChange({ cornerRadius })}
        />
      </Field>
      <Field label="Colour">
        <Select
          value={style.colorMode}
          onValueChange={(colorMode) => onChange({ colorMode })}
          options={colorModes}
        />
      </Field>
      <Field label="Lines">
        <Slider
          aria-label="Width of the lines"
          min={0.8}
          max={3}
          step={0.2}
          value={style.strokeWidth}
          onValueChange={(strokeWidth) => onChange({ strokeWidth })}
        />
      </Field>
      <Field label="Opacity">
        <Slider
          aria-label="Opacity"
          min={0.2}
          max={1}
          step={0.05}
          value={style.opacity}
          onValueChange={(opacity) => onChange({ opacity })}
          format={{ style: 'percent' }}
        />
      </Field>
    </>
  )
}
