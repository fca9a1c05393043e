import { useState } from 'react'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { type FundraiseInvestor, stageLabel } from '#lib/fundraising/records.ts'
import { matchesSearch } from '#lib/text.ts'

interface InvestorChoiceProps {
  label?: string
  investors: readonly FundraiseInvestor[]
  value: readonly string[]
  onChange: (ids: readonly string[]) => void
}

/** Of thousands, so many are listed; a search finds the others. */
const most = 60

/** Any number of investors. Those who are chosen stand first. */
export function InvestorChoice({
  label = 'Investors',
  investors,
  value,
  onChange,
}: InvestorChoiceProps) {
  const [search, setSearch] = useState('')
  // In the order in which it opened, or a ticked one would jump away from under the pointer.
  const [first] = useState(() => new Set(value))
  const found = investors
    .filter(({ name, firm, tags }) => matchesSearch(search, [name, firm, ...tags]))
    .sort((a, b) => Number(first.has(b.id)) - Number(first.has(a.id)))
  return (
    <FieldGroup label={`${label} (${value.length})`}>
      {investors.length > 8 && (
        <SearchField label="Search investors" value={search} onValueChange={setSearch} />
      )}
      <div className="grid max-h-56 gap-2 overflow-y-auto rounded-md border p-3 sm:grid-cols-2">
        <CheckboxList
          options={found.slice(0, most).map(({ id, name, firm, stage }) => ({
            value: id,
            label: name,
            description: [firm, stageLabel(stage)].filter(Boolean).join(' · '),
          }))}
          value={value}
          onValueChange={onChange}
        />
        {found.length === 0 && <p className="text-muted-foreground">Nobody found</p>}
      </div>
    </FieldGroup>
  )
}
