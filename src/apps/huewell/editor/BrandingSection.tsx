import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { IconPicker } from '#core/icons/IconPicker.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import type { SectionProps } from './SkinEditor.tsx'

export function BrandingSection({ skin: { branding, iconPack }, onChange }: SectionProps) {
  const change = (changed: Partial<typeof branding>) =>
    onChange({ branding: { ...branding, ...changed } })
  // A skin keeps no space at a name's end, and no empty name: neither could be typed past.
  const appName = useDraft(branding.appName, (text) => change({ appName: text }))
  const tagline = useDraft(branding.tagline, (text) => change({ tagline: text }))
  return (
    <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
      <Field label="App name" help="At the top of the suite’s first screen.">
        <Input maxLength={40} {...appName} />
      </Field>
      <Field label="Tagline" optional>
        <Input maxLength={80} {...tagline} />
      </Field>
      <Field label="Logo">
        <IconPicker
          icon={branding.logo || null}
          onChange={(logo) => change({ logo: logo ?? '' })}
          trigger={
            <Button variant="outline" className="w-fit">
              {branding.logo && <IconDisplay icon={branding.logo} />}
              {branding.logo ? 'Change logo' : 'Choose a logo'}
            </Button>
          }
        />
      </Field>
      <Field
        label="Icons"
        help="Where people have chosen icons, and their collection has the style."
      >
        <Select
          value={iconPack}
          onValueChange={(next) => onChange({ iconPack: next })}
          options={[
            { value: 'auto', label: 'As chosen' },
            { value: 'outline', label: 'Outline' },
            { value: 'solid', label: 'Solid' },
            { value: 'duotone', label: 'Duotone' },
          ]}
        />
      </Field>
    </div>
  )
}
