/*
 * Sets the picture, height and position of a form's logo. Each control writes its own field, so
 * removing the picture leaves height and position in the theme for the next one.
 */
import { Field } from '#core/ui/Field.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import type { PanelProps } from './DesignTab.tsx'
import { PictureUpload } from './PictureUpload.tsx'

export function LogoPanel({ theme, onChange }: PanelProps) {
  // Height 32 and position left are shown while the theme has neither; they are written once
  // someone changes them. The height can be set from 16 to 96.
  const { logoUrl, logoSize = 32, logoAlignment = 'left' } = theme
  return (
    <>
      <PictureUpload
        value={logoUrl}
        mostMB={2}
        noun="Logo"
        extension="png"
        onChange={(address) => onChange({ logoUrl: address })}
      />
      <Field label="Height">
        <Slider
          aria-label="Height"
          min={16}
          max={96}
          value={logoSize}
          onValueChange={(size) => onChange({ logoSize: size })}
        />
      </Field>
      <SegmentedControl
        label="Where it stands"
        value={logoAlignment}
        onValueChange={(alignment) => onChange({ logoAlignment: alignment })}
        options={[
          { value: 'left', label: 'Left' },
          { value: 'center', label: 'Middle' },
          { value: 'right', label: 'Right' },
        ]}
      />
    </>
  )
}
