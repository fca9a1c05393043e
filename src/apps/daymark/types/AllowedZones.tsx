/*
 * Edits a list of time zones without keeping any state: the list comes in as `value`, and each
 * addition or removal hands a whole new list to `onChange`. The picker adds one zone at a time and
 * stays empty itself, while the chosen zones appear below it as buttons that remove them.
 */
import { X } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { TimezonePicker } from '#core/ui/TimezonePicker.tsx'

interface AllowedZonesProps {
  /** None at all are null: then it is offered everywhere. */
  value: readonly string[] | null
  /**
   * Gets a new array each time, or null once the last zone is removed, but not an empty array.
   */
  onChange: (zones: string[] | null) => void
}

/** The time zones in which an event type is offered. */
export function AllowedZones({ value, onChange }: AllowedZonesProps) {
  // Lets the rest work on an array, with null treated as no zones. When adding, the Set drops a
  // zone picked twice and the result is sorted, so the order of picking doesn't matter.
  const zones = value ?? []
  return (
    <div className="flex flex-col gap-2">
      <Field
        label="Only for guests in"
        optional
        help="Guests whose clocks show another time can’t book it. Without a time zone, all can."
      >
        <TimezonePicker
          value={null}
          placeholder={zones.length > 0 ? 'Add a time zone' : 'All time zones'}
          showDetectButton={false}
          onChange={(zone) => onChange([...new Set([...zones, zone])].sort())}
        />
      </Field>
      {zones.length > 0 && (
        <ul aria-label="Only for guests in" className="flex flex-wrap gap-1.5">
          {zones.map((zone) => (
            <li key={zone}>
              <Button
                variant="outline"
                size="sm"
                aria-label={`Remove ${zone}`}
                onClick={() => {
                  // Removing “Europe/Paris” from a list holding only that leaves an empty array,
                  // which is passed on as null to mean no restriction.
                  const rest = zones.filter((each) => each !== zone)
                  onChange(rest.length > 0 ? rest : null)
                }}
              >
                {zone.replaceAll('_', ' ')} <X aria-hidden />
              </Button>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
