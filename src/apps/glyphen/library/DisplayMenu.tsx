/*
 * Offers the personal display settings for icons in a popover: a style, no colours, and a
 * preference for filled shapes. Each control reads its value from useIconDisplaySettings and
 * writes straight back through the hook's setters, so there is no draft and no save step.
 */
import { Eye } from 'lucide-react'
import { useIconDisplaySettings } from '#core/icons/displaySettings.ts'
import { iconStyles } from '#core/icons/iconNames.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { capitalize } from '#lib/text.ts'

/** How this person sees the icons that everyone chose, across the suite. */
export function DisplayMenu() {
  // The rest object holds the setters and the reset. The value 'auto' among the styles is labelled
  // "As chosen", while the others show their own name with a capital.
  const { style, monochrome, preferFilled, ...change } = useIconDisplaySettings()
  return (
    <Popover
      align="end"
      title="How you see icons"
      className="flex w-72 flex-col gap-3"
      trigger={
        <Button variant="outline">
          <Eye aria-hidden /> Display
        </Button>
      }
    >
      <Field label="Style" help="Across the suite, where a collection has drawn it.">
        <Select
          value={style}
          onValueChange={change.setStyle}
          options={iconStyles.map((value) => ({
            value,
            label: value === 'auto' ? 'As chosen' : capitalize(value),
          }))}
        />
      </Field>
      <Switch label="Without colours" checked={monochrome} onCheckedChange={change.setMonochrome} />
      <Switch
        label="Filled where there is a choice"
        checked={preferFilled}
        onCheckedChange={change.setPreferFilled}
      />
      <Button variant="outline" size="sm" onClick={change.resetToDefaults}>
        As everyone sees them
      </Button>
    </Popover>
  )
}
