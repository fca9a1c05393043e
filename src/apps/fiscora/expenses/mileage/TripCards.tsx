import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { distanceUnit } from '#lib/expenses/mileage.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { TripStatus } from './TripStatus.tsx'
import type { Trip } from './useMileage.ts'

interface TripCardsProps {
  trips: readonly Trip[]
  currencyOf: (trip: Trip) => string
  commandsOf: (trip: Trip) => Command[]
}

/** Trips on a phone, each with what can be done with it: a thumb finds no menu that waits for a pointer. */
export function TripCards({ trips, currencyOf, commandsOf }: TripCardsProps) {
  const formats = useFinanceFormats()
  return (
    <ul aria-label="Trips" className="shrink-0 divide-y rounded-lg border bg-card">
      {trips.map((trip) => (
        <li
          key={trip.id}
          className="grid grid-cols-[minmax(0,1fr)_auto] gap-x-3 gap-y-1 px-3 py-2.5"
        >
          <span className="font-medium">
            {trip.origin ?? '—'} → {trip.destination ?? '—'}
          </span>
          <span className="text-right tabular-nums">
            {formats.money(trip.amount, currencyOf(trip))}
          </span>
          <span className="truncate text-muted-foreground text-xs">
            {formats.day(trip.trip_date)} · {writeFigure(trip.distance, 2)}{' '}
            {distanceUnit(trip.unit)}
          </span>
          <span className="justify-self-end">
            <TripStatus status={trip.status} />
          </span>
          <div className="-ml-2 col-span-full flex flex-wrap">
            {commandsOf(trip)
              .filter(({ available }) => available !== false)
              .map((command) => (
                <CommandButton key={command.id} command={command} size="sm" variant="ghost" />
              ))}
          </div>
        </li>
      ))}
    </ul>
  )
}
