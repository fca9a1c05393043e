import type { Day } from '../day.ts'
import { readDay } from '../day.ts'
import { exact, times, toDecimal } from '../fraction.ts'
import type { ValidationIssue } from '../ledger/issue.ts'
import type { ExpenseInput } from './expenses.ts'

export type DistanceUnit = 'mile' | 'km'

export interface MileageRate {
  id: string
  rate_per_unit: number
  unit: string
  currency: string
  effective_from: Day | null
  effective_to: Day | null
  is_active: boolean
}

/** Units as people and imports write them. */
export const distanceUnit = (unit: string | null | undefined): DistanceUnit =>
  /^mi/i.test((unit ?? '').trim()) ? 'mile' : 'km'

interface PricedTrip {
  trip_date: Day
  unit: string
  currency?: string | null
}

/** The rate that applies on the day of a trip, the newest first. */
export function pickMileageRate<Rate extends MileageRate>(
  rates: readonly Rate[],
  { trip_date, unit, currency }: PricedTrip,
  { allowCurrencyFallback = false } = {},
): Rate | undefined {
  const wanted = currency?.toUpperCase()
  const ofUnit = rates
    .filter((rate) => rate.is_active && distanceUnit(rate.unit) === distanceUnit(unit))
    .sort((a, b) => (b.effective_from ?? '').localeCompare(a.effective_from ?? ''))
  const applying = ofUnit.filter(
    ({ effective_from, effective_to }) =>
      !(effective_from && effective_from > trip_date) &&
      !(effective_to && effective_to < trip_date),
  )
  const fitting = applying.find((rate) => !wanted || rate.currency.toUpperCase() === wanted)
  return fitting ?? (allowCurrencyFallback ? (applying[0] ?? ofUnit[0]) : undefined)
}

interface TripInput {
  trip_date: string | null | undefined
  distance: number
  unit: string
}

type TripIssue = ValidationIssue & { field: keyof TripInput | 'rate_id' }

export function validateMileageTrip(
  { trip_date, distance, unit }: TripInput,
  rate: Pick<MileageRate, 'unit'> | null | undefined,
): TripIssue[] {
  const isFar = Number.isFinite(distance) && distance > 10_000
  const checks: [wrong: boolean, code: string, field: TripIssue['field'], message: string][] = [
    [!readDay(trip_date), 'bad_date', 'trip_date', 'Trip date is required'],
    [
      !(Number.isFinite(distance) && distance > 0),
      'bad_distance',
      'distance',
      'Distance must be greater than zero',
    ],
    [isFar, 'implausible_distance', 'distance', 'Distance over 10,000 — please double-check'],
    [unit !== 'mile' && unit !== 'km', 'bad_unit', 'unit', 'Unit must be mile or km'],
    [
      Boolean(rate) && distanceUnit(rate?.unit) !== distanceUnit(unit),
      'unit_mismatch',
      'rate_id',
      `Selected rate is per ${rate?.unit}, trip is in ${unit}`,
    ],
    [!rate, 'no_rate', 'rate_id', 'No active rate covers this date — add or extend a mileage rate'],
  ]
  return checks
    .filter(([wrong]) => wrong)
    .map(([, code, field, message]) => ({ code, field, message }))
}

/** What a distance comes to, to the cent. */
export const mileageAmount = (distance: number, ratePerUnit: number, digits = 2): number =>
  toDecimal(times(exact(Math.max(distance, 0)), exact(Math.max(ratePerUnit, 0))), digits)

interface ExpensedTrip {
  trip_date: Day
  origin?: string | null
  destination?: string | null
  distance: number
  unit: string
  /** The way back is still to be counted. */
  round_trip?: boolean
  category_account_id?: string | null
  project_id?: string | null
  is_billable?: boolean
  purpose?: string | null
}

export function mileageTripToExpense(
  trip: ExpensedTrip,
  rate: Pick<MileageRate, 'rate_per_unit' | 'currency'>,
): ExpenseInput {
  const distance = trip.round_trip ? trip.distance * 2 : trip.distance
  const route = [trip.origin, trip.destination].filter(Boolean).join(' → ') || 'Mileage'
  return {
    date: trip.trip_date,
    amount: mileageAmount(distance, rate.rate_per_unit),
    description: `Mileage — ${route} (${distance.toFixed(2)} ${trip.unit})`,
    currency: rate.currency?.toUpperCase() || 'USD',
    payment_source: 'personal_card',
    ...(trip.category_account_id && { category_account_id: trip.category_account_id }),
    ...(trip.project_id && { project_id: trip.project_id }),
    is_billable: trip.is_billable ?? false,
    notes: trip.purpose,
    merchant: 'Mileage',
    submit: true,
  }
}
