import { type Row, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { distanceUnit, mileageTripToExpense } from '#lib/expenses/mileage.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { financeToast } from '../../kit/financeToast.ts'
import { useCreateExpense } from '../useExpenses.ts'

export type Rate = Row<'ledgra_mileage_rates'>
export type Trip = Row<'ledgra_mileage_trips'>

export const mileageRates = defineRecords({
  table: 'ledgra_mileage_rates',
  key: 'fiscora-mileage-rates',
  scope: 'company_id',
  order: [['effective_from', 'desc']],
  messages: { added: 'Rate saved', updated: 'Rate saved' },
  alsoChanges: ['ledgra_audit_log'],
})

export const mileageTrips = defineRecords({
  table: 'ledgra_mileage_trips',
  key: 'fiscora-mileage-trips',
  scope: 'company_id',
  order: [['trip_date', 'desc']],
  // Nobody reads further down the list than this.
  atMost: 500,
  messages: { removed: 'Trip deleted' },
})

export interface RateInput {
  id?: string
  name: string
  rate_per_unit: number
  unit: string
  currency: string
  effective_from: string | null
  effective_to: string | null
  is_active: boolean
}

export interface TripInput {
  id?: string
  trip_date: string
  origin: string
  destination: string
  /** One way. */
  distance: number
  unit: string
  purpose: string
  project_id: string | null
}

/** Says why something wasn't begun, as the refusals of the database are said. */
function refuse(message: string): never {
  const error = new Error(message)
  financeToast.error(error)
  throw error
}

/** What was driven for the company, and what it is paid at. */
export function useMileage() {
  const { companyId } = useCompanyContext()
  const { createExpense } = useCreateExpense()
  const rates = mileageRates.useList(companyId)
  const trips = mileageTrips.useList(companyId)

  const saveRate = async ({ id, ...input }: RateInput) => {
    if (!companyId) refuse('Missing company')
    if (!input.name.trim()) refuse('Name is required')
    if (!(Number.isFinite(input.rate_per_unit) && input.rate_per_unit >= 0)) {
      refuse('Rate must be ≥ 0')
    }
    const rate = { ...input, name: input.name.trim(), currency: input.currency.toUpperCase() }
    await (id
      ? mileageRates.update({ id, ...rate })
      : mileageRates.add({ company_id: companyId, ...rate }))
  }

  /** The database prices the trip by the rate. */
  const saveTrip = async ({ id, ...trip }: TripInput, rate: Rate, isRoundTrip: boolean) => {
    if (!companyId) refuse('Missing company')
    const row = {
      ...trip,
      origin: trip.origin.trim() || null,
      destination: trip.destination.trim() || null,
      purpose: trip.purpose.trim() || null,
      distance: isRoundTrip ? trip.distance * 2 : trip.distance,
      rate_id: rate.id,
    }
    await write({
      run: async () => {
        const trips = supabase.from('ledgra_mileage_trips')
        const saved = await (id
          ? trips.update(row).eq('id', id).select('id')
          : trips.insert({ company_id: companyId, ...row }).select('id'))
        if (!dataOf(saved)?.length) {
          throw new BackendError('refused', "This wasn't saved. Is the trip an expense already?")
        }
      },
      changes: ['ledgra_mileage_trips'],
      success: 'Trip saved',
    })
  }

  const convertTrip = async (trip: Trip) => {
    if (trip.expense_id) refuse('Already converted')
    const rate = rates.rows.find(({ id }) => id === trip.rate_id)
    if (!rate) refuse('Original rate has been removed — re-log the trip')
    const agreed = await confirm({
      title: 'Hand in this trip?',
      description: 'It becomes an expense, and is repaid once it is approved.',
      confirmLabel: 'Submit expense',
    })
    if (!agreed) return
    const expense = mileageTripToExpense(
      {
        ...trip,
        unit: distanceUnit(trip.unit),
        round_trip: false,
        category_account_id: null,
        is_billable: trip.project_id !== null,
      },
      rate,
    )
    await createExpense(expense, { tripId: trip.id })
  }

  const deleteTrip = async (trip: Trip) => {
    const agreed = await confirm({
      title: 'Delete this trip?',
      confirmLabel: 'Delete trip',
      destructive: true,
    })
    if (agreed) await mileageTrips.remove(trip.id)
  }

  const switchRate = async (rate: Rate) => {
    const verb = rate.is_active ? 'Deactivate' : 'Activate'
    const agreed = await confirm({
      title: `${verb} “${rate.name}”?`,
      description: rate.is_active
        ? 'New trips no longer use it. Those that do keep it.'
        : 'New trips can use it again.',
      confirmLabel: verb,
    })
    if (agreed) await mileageRates.update({ id: rate.id, is_active: !rate.is_active })
  }

  return { rates, trips, saveRate, saveTrip, convertTrip, deleteTrip, switchRate }
}
