import { ArrowRight, Pencil, Route, Send, Trash2 } from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { usePeople } from '#core/talk/usePeople.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useMediaQuery } from '#core/ui/useMediaQuery.ts'
import { distanceUnit } from '#lib/expenses/mileage.ts'
import { matchesSearch } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { NoRows } from '../../kit/NoRows.tsx'
import { TripCards } from './TripCards.tsx'
import { TripDialog } from './TripDialog.tsx'
import { TripStatus } from './TripStatus.tsx'
import { type Trip, useMileage } from './useMileage.ts'

export default function TripsPage() {
  const { open } = useFrame()
  const { user } = useAuth()
  const formats = useFinanceFormats()
  const isPhone = useMediaQuery('(max-width: 640px)')
  const canLog = useMay('expenses.edit')
  const seesAll = useMay('purchases.view')
  const mileage = useMileage()
  const { rates, trips } = mileage
  const [search, setSearch] = useState('')
  /** A trip to change, or true for a new one. */
  const [edited, setEdited] = useState<Trip | true>()
  const personOf = usePeople(seesAll ? trips.rows.map(({ user_id }) => user_id) : [])
  const shown = trips.query.data?.filter(({ origin, destination, purpose }) =>
    matchesSearch(search, [origin, destination, purpose]),
  )
  const hasRates = rates.rows.some(({ is_active }) => is_active)
  const add: Command = {
    id: 'trip.add',
    label: 'Log a trip',
    icon: Route,
    shortcut: 'n',
    available: canLog,
    run: () => setEdited(true),
  }
  useCommands([add])

  const currencyOf = useCallback(
    ({ rate_id }: Trip) =>
      rates.rows.find(({ id }) => id === rate_id)?.currency ?? formats.currency,
    [rates.rows, formats],
  )
  const columns = useMemo<Column<Trip>[]>(
    () => [
      {
        id: 'route',
        header: 'Route',
        minWidth: 180,
        sort: ({ origin }) => origin,
        cell: ({ origin, destination }) => (
          <span className="flex items-center gap-1.5 font-medium">
            <span className="truncate">{origin ?? '—'}</span>
            <ArrowRight aria-label="to" className="size-3.5 shrink-0 text-muted-foreground" />
            <span className="truncate">{destination ?? '—'}</span>
          </span>
        ),
      },
      {
        id: 'date',
        header: 'Date',
        width: 104,
        spare: 4,
        sort: ({ trip_date }) => trip_date,
        cell: ({ trip_date }) => formats.day(trip_date),
      },
      {
        id: 'purpose',
        header: 'Purpose',
        width: 150,
        spare: 1,
        cell: ({ purpose }) => purpose ?? '—',
      },
      ...(seesAll
        ? [
            {
              id: 'person',
              header: 'Driven by',
              width: 120,
              spare: 3,
              sort: ({ user_id }: Trip) => personOf(user_id).name,
              cell: ({ user_id }: Trip) => personOf(user_id).name,
            },
          ]
        : []),
      {
        id: 'distance',
        header: 'Distance',
        width: 104,
        spare: 5,
        align: 'right',
        sort: ({ distance }) => distance,
        cell: ({ distance, unit }) => `${writeFigure(distance, 2)} ${distanceUnit(unit)}`,
      },
      {
        id: 'rate',
        header: 'Rate',
        width: 104,
        spare: 2,
        align: 'right',
        cell: ({ rate_per_unit, unit }) => `${writeFigure(rate_per_unit, 4)}/${distanceUnit(unit)}`,
      },
      {
        id: 'amount',
        header: 'Amount',
        width: 96,
        align: 'right',
        sort: ({ amount }) => amount,
        cell: (trip) => formats.money(trip.amount, currencyOf(trip)),
      },
      {
        id: 'status',
        header: 'Status',
        width: 94,
        sort: ({ status }) => status,
        cell: ({ status }) => <TripStatus status={status} />,
      },
    ],
    [formats, personOf, currencyOf, seesAll],
  )

  const rowCommands = (trip: Trip): Command[] => {
    const isOwn = trip.user_id === user?.id
    const isLogged = trip.status === 'logged'
    return [
      {
        id: `trip.expense.${trip.id}`,
        label: isLogged ? 'To expense' : 'Open expense',
        icon: Send,
        available: isLogged ? isOwn && canLog : trip.expense_id !== null,
        run: () => (isLogged ? mileage.convertTrip(trip) : open(`expenses/${trip.expense_id}`)),
      },
      {
        id: `trip.edit.${trip.id}`,
        label: 'Edit',
        icon: Pencil,
        available: isLogged && isOwn,
        run: () => setEdited(trip),
      },
      {
        id: `trip.delete.${trip.id}`,
        label: trip.expense_id ? 'Delete (linked expense exists)' : 'Delete',
        icon: Trash2,
        destructive: true,
        available: isOwn && !trip.expense_id,
        run: () => mileage.deleteTrip(trip),
      },
    ]
  }

  const empty = (
    <NoRows
      icon={Route}
      name="trips"
      isFiltered={search !== ''}
      description={
        hasRates
          ? 'Log what you drive for the company in your own car, and hand it in as an expense.'
          : 'Trips are paid by distance. The company needs a mileage rate first.'
      }
      {...(hasRates
        ? { command: add }
        : { actionLabel: 'Mileage rates', onAction: () => open('mileage/rates') })}
    />
  )

  return (
    <>
      <Toolbar>
        <SearchField
          label="Search trips"
          value={search}
          onValueChange={setSearch}
          className="max-sm:w-0 max-sm:min-w-40 max-sm:flex-1"
        />
        {canLog && <CommandButton command={add} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      {isPhone ? (
        <QueryView
          query={{ ...trips.query, data: shown }}
          failure="Trips could not be loaded."
          empty={empty}
        >
          {(rows) => <TripCards trips={rows} currencyOf={currencyOf} commandsOf={rowCommands} />}
        </QueryView>
      ) : (
        <DataTable
          label="Trips"
          columns={columns}
          rows={shown}
          query={trips.query}
          rowId={({ id }) => id}
          rowCommands={rowCommands}
          onOpen={(trip) =>
            trip.expense_id
              ? open(`expenses/${trip.expense_id}`)
              : trip.user_id === user?.id && setEdited(trip)
          }
          fill
          empty={empty}
        />
      )}
      {edited && (
        <TripDialog
          {...(edited !== true && { trip: edited })}
          mileage={mileage}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
