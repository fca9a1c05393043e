import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import { optionsOf } from '../parts/optionsOf.ts'
import { useGrants } from '../records/grants.ts'
import { exerciseStatuses, useExerciseRequests } from './exerciseRequests.ts'
import type { ExerciseFilters } from './filterExerciseRequests.ts'

interface RequestFiltersProps {
  filters: ExerciseFilters
  onChange: (change: Partial<ExerciseFilters>) => void
}

/** Narrows the requests of all time down by status, grant and day. */
export function RequestFilters({ filters, onChange }: RequestFiltersProps) {
  const { companyId } = useEquity()
  const { requests } = useExerciseRequests(companyId)
  const { grants } = useGrants(companyId)
  const asked = new Set(requests.map(({ grant_id }) => grant_id))
  return (
    <>
      <Select
        aria-label="Status"
        className="w-30"
        options={[{ value: 'all', label: 'Any status' }, ...optionsOf(exerciseStatuses)]}
        value={filters.statusFilter}
        onValueChange={(statusFilter) => onChange({ statusFilter })}
      />
      <Combobox
        aria-label="Grant"
        className="w-40"
        options={[
          { value: 'all', text: 'Any grant' },
          ...grants
            .filter(({ id }) => asked.has(id))
            .map(({ id, recipient_name }) => ({ value: id, text: recipient_name })),
        ]}
        value={filters.grantFilter}
        onValueChange={(grantFilter) => onChange({ grantFilter })}
      />
      {/* In a small window the two go to the next line together. */}
      <div className="flex gap-2">
        <DatePicker
          aria-label="From"
          placeholder="From"
          className="w-32"
          value={filters.dateFrom}
          onValueChange={(dateFrom) => onChange({ dateFrom })}
        />
        <DatePicker
          aria-label="To"
          placeholder="To"
          className="w-32"
          value={filters.dateTo}
          onValueChange={(dateTo) => onChange({ dateTo })}
        />
      </div>
    </>
  )
}
