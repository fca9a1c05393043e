/*
 * Two selects, for status and type, and a Clear button all edit one filters object that belongs to
 * the parent. Nothing is kept here: a choice builds a new object and hands it to onFilterChange,
 * and the selects show whatever then comes back as filters.
 */
import { X } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Select } from '#core/ui/Select.tsx'
import { contractStatuses, contractTypes } from '#lib/contracts/contracts.ts'
import type { ContractFilters } from './listWish.ts'

interface ContractFilterBarProps {
  filters: ContractFilters
  onFilterChange: (filters: ContractFilters) => void
  onClear: () => void
}

/**
 * The empty value comes first and means no filter; choose tests for exactly that.
 */
const optionsOf = (any: string, kinds: Record<string, { label: string }>) => [
  { value: '', label: any },
  ...Object.entries(kinds).map(([value, { label }]) => ({ value, label })),
]
const statuses = optionsOf('Any status', contractStatuses)
const types = optionsOf('Any type', contractTypes)

export function ContractFilterBar({ filters, onFilterChange, onClear }: ContractFilterBarProps) {
  // The key is taken out before it is set again, so that "any" leaves no key at all instead of an
  // empty list; ContractList counts the keys. With status ['active'] and contract_type ['lease'],
  // choosing '' for status leaves only contract_type.
  const choose = (key: keyof ContractFilters) => (value: string) => {
    const { [key]: _, ...others } = filters
    onFilterChange(value ? { ...others, [key]: [value] } : others)
  }
  return (
    <>
      <Select
        aria-label="Status"
        className="w-40"
        options={statuses}
        value={filters.status?.[0] ?? ''}
        onValueChange={choose('status')}
      />
      <Select
        aria-label="Type"
        className="w-40"
        options={types}
        value={filters.contract_type?.[0] ?? ''}
        onValueChange={choose('contract_type')}
      />
      {Boolean(filters.status?.length || filters.contract_type?.length) && (
        <Button variant="ghost" size="sm" onClick={onClear}>
          <X aria-hidden /> Clear
        </Button>
      )}
    </>
  )
}
