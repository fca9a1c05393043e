import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { bookedDigits } from '#lib/currency.ts'
import { type Day, localToday } from '#lib/day.ts'
import {
  type DistanceUnit,
  distanceUnit,
  mileageAmount,
  pickMileageRate,
  validateMileageTrip,
} from '#lib/expenses/mileage.ts'
import { formErrors } from '#lib/fieldIssues.ts'
import { numberText, toNumber } from '#lib/number.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useProjects } from '../../projects/projects.ts'
import type { Trip, useMileage } from './useMileage.ts'

interface TripDialogProps {
  /** A logged one; without it, a new one. */
  trip?: Trip
  mileage: ReturnType<typeof useMileage>
  onClose: () => void
}

const noProject = 'none'

/** A trip, priced while it is typed at the rate of its day. */
export function TripDialog({ trip, mileage, onClose }: TripDialogProps) {
  const formats = useFinanceFormats()
  const projects = useProjects().projects.filter(
    ({ id, status }) => status === 'active' || id === trip?.project_id,
  )
  const rates = mileage.rates.rows
  const [day, setDay] = useState<Day | null>(trip?.trip_date ?? localToday())
  const [origin, setOrigin] = useState(trip?.origin ?? '')
  const [destination, setDestination] = useState(trip?.destination ?? '')
  const [distance, setDistance] = useState(numberText(trip?.distance))
  const [chosenUnit, setUnit] = useState<DistanceUnit | undefined>(trip && distanceUnit(trip.unit))
  const [isRoundTrip, setIsRoundTrip] = useState(false)
  const [purpose, setPurpose] = useState(trip?.purpose ?? '')
  const [project, setProject] = useState(trip?.project_id ?? null)

  // People drive in the unit that the company pays for.
  const unit = chosenUnit ?? distanceUnit(rates.find(({ is_active }) => is_active)?.unit)
  const asked = { trip_date: day ?? '', unit, currency: formats.currency }
  const rate = pickMileageRate(rates, asked) ?? pickMileageRate(rates, { ...asked, currency: null })
  const driven = toNumber(distance) * (isRoundTrip ? 2 : 1)
  const issues = validateMileageTrip({ trip_date: day, distance: driven, unit }, rate)
  const isFar = issues.some(({ code }) => code === 'implausible_distance')

  const save = async () => {
    const serious = issues.filter(({ code }) => code !== 'implausible_distance')
    if (serious.length > 0 || !rate || !day) {
      return formErrors(serious)
    }
    const { id } = trip ?? {}
    await mileage.saveTrip(
      {
        ...(id && { id }),
        trip_date: day,
        origin,
        destination,
        distance: toNumber(distance),
        unit,
        purpose,
        project_id: project,
      },
      rate,
      isRoundTrip,
    )
  }

  return (
    <FormDialog
      title={trip ? 'Edit trip' : 'Log a trip'}
      submitLabel="Save trip"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="From">
        <Input value={origin} onValueChange={setOrigin} />
      </Field>
      <Field label="To">
        <Input value={destination} onValueChange={setDestination} />
      </Field>
      <div className="flex gap-2 max-sm:col-span-full">
        <Field label="Distance" name="distance" className="flex-1">
          <NumericInput value={distance} step="0.01" onChange={setDistance} />
        </Field>
        <Field label="Unit">
          <SegmentedControl<DistanceUnit>
            label="Unit"
            value={unit}
            options={[
              { value: 'km', label: 'km' },
              { value: 'mile', label: 'miles' },
            ]}
            onValueChange={setUnit}
          />
        </Field>
      </div>
      <Field label="Date" name="trip_date" className="max-sm:col-span-full">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the checkbox inside is the control */}
      <label className="col-span-full flex items-center gap-2">
        <Checkbox checked={isRoundTrip} onCheckedChange={setIsRoundTrip} />
        And back again
      </label>
      <Field label="Purpose" optional className={projects.length > 0 ? '' : 'col-span-full'}>
        <Input value={purpose} placeholder="Whom did you visit?" onValueChange={setPurpose} />
      </Field>
      {projects.length > 0 && (
        <Field label="Project" optional>
          <Select
            value={project ?? noProject}
            options={[
              { value: noProject, label: 'None' },
              ...projects.map(({ id, name }) => ({ value: id, label: name })),
            ]}
            onValueChange={(id) => setProject(id === noProject ? null : id)}
          />
        </Field>
      )}
      {isFar && (
        <Notice tone="warning" className="col-span-full">
          Distance over 10,000 — please double-check
        </Notice>
      )}
      {rate ? (
        <p className="col-span-full flex items-baseline justify-between rounded-lg bg-muted px-3 py-2">
          <span className="text-muted-foreground">
            {rate.name}: {writeFigure(rate.rate_per_unit, 4)} {rate.currency} /{' '}
            {distanceUnit(rate.unit)}
          </span>
          <span className="font-semibold text-lg tabular-nums">
            {formats.money(
              mileageAmount(driven, rate.rate_per_unit, bookedDigits(rate.currency)),
              rate.currency,
            )}
          </span>
        </p>
      ) : (
        <Notice tone="warning" className="col-span-full">
          No active rate covers this date — add or extend a mileage rate
        </Notice>
      )}
    </FormDialog>
  )
}
