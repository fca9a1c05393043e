import { Globe, LocateFixed } from 'lucide-react'
import { useMemo } from 'react'
import { Button } from './Button.tsx'
import { Combobox } from './Combobox.tsx'

interface TimezonePickerProps {
  value: string | null | undefined
  onChange: (timezone: string) => void
  showDetectButton?: boolean
  placeholder?: string
  /** To choose among these alone. */
  only?: readonly string[] | null
}

function offsetOf(zone: string): string {
  const parts = new Intl.DateTimeFormat('en', { timeZone: zone, timeZoneName: 'shortOffset' })
  return parts.formatToParts().find(({ type }) => type === 'timeZoneName')?.value ?? ''
}

const nameOf = (zone: string) =>
  zone
    .slice(zone.indexOf('/') + 1)
    .replaceAll('_', ' ')
    .replaceAll('/', ', ')

/** Every zone that the browser knows, or some of them, by region. */
function listZones(only?: readonly string[] | null) {
  const zones = only ?? [...new Set([...Intl.supportedValuesOf('timeZone'), 'UTC'])]
  const regions = Object.groupBy(zones, (zone) =>
    zone.includes('/') ? zone.split('/')[0]! : 'Other',
  )
  return Object.entries(regions).map(([label, members = []]) => ({
    label,
    options: members.map((zone) => ({
      value: zone,
      text: nameOf(zone),
      keywords: zone,
      icon: <Globe aria-hidden className="text-muted-foreground" />,
      detail: offsetOf(zone),
    })),
  }))
}

export function TimezonePicker({
  value = null,
  onChange,
  showDetectButton = true,
  placeholder = 'Select your timezone',
  only,
}: TimezonePickerProps) {
  const options = useMemo(() => listZones(only), [only])
  return (
    <div className="flex flex-col items-start gap-1.5">
      <Combobox
        aria-label="Timezone"
        options={options}
        value={value}
        onValueChange={onChange}
        placeholder={placeholder}
        searchPlaceholder="Search timezones..."
        emptyText="No timezones found"
      />
      {showDetectButton && (
        <Button
          variant="ghost"
          size="sm"
          onClick={() => onChange(Intl.DateTimeFormat().resolvedOptions().timeZone)}
        >
          <LocateFixed aria-hidden />
          Detect from browser
        </Button>
      )}
    </div>
  )
}
