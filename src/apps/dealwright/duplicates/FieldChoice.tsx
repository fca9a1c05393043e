/*
 * Lets the user pick, for deals about to be merged, whose value the remaining deal gets where they
 * differ. The selects keep no state: what they show is worked out from fields and the deal that
 * stays, and a pick goes to onChange as a new set of fields. Nothing is drawn when the deals agree
 * or the one that stays isn't found.
 */
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { Deal } from '#lib/deals/deal.ts'
import { useMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'

type Compared = Pick<
  Deal,
  'title' | 'value' | 'companyName' | 'contactName' | 'priority' | 'probability'
>

const labels: Record<keyof Compared, string> = {
  title: 'Title',
  value: 'Value',
  companyName: 'Company',
  contactName: 'Contact',
  priority: 'Priority',
  probability: 'Probability',
}

/** What belongs together is taken over together. */
const along: Partial<Record<keyof Compared, (keyof Deal)[]>> = {
  value: ['currency'],
  contactName: ['contactId', 'contactEmail'],
}

interface FieldChoiceProps {
  ids: readonly string[]
  primary: string
  fields: Partial<Deal>
  onChange: (fields: Partial<Deal>) => void
}

/** Where deals differ: whose value the one that stays shall have. */
export function FieldChoice({ ids, primary, fields, onChange }: FieldChoiceProps) {
  const { deals } = useCrm()
  const money = useMoney()
  const held = deals.filter(({ id }) => ids.includes(id))
  const own = held.find(({ id }) => id === primary)
  if (!own) return null
  const write = (deal: Deal, key: keyof Compared) =>
    key === 'value' ? money(deal.value, deal.currency) : String(deal[key]) || '—'
  // Compares the text as the user would read it: two deals of the same priority give a set of 1,
  // so no select.
  const differing = (Object.keys(labels) as (keyof Compared)[]).filter(
    (key) => new Set(held.map((deal) => write(deal, key))).size > 1,
  )
  if (differing.length === 0) return null
  return (
    <Collapsible title="Choose values">
      <div className="grid grid-cols-2 gap-2 sm:grid-cols-3">
        {differing.map((key) => {
          const parts = [key, ...(along[key] ?? [])]
          // Asks whether the part is in fields, not whether it has a value, so that an empty value
          // taken over still counts.
          const isTaken = (deal: Deal) =>
            parts.every((part) => deal[part] === (part in fields ? fields : own)[part])
          const current = held.find(isTaken) ?? own
          return (
            <Field key={key} label={labels[key]}>
              <Select
                size="sm"
                value={current.id}
                onValueChange={(id) => {
                  const from = held.find((deal) => deal.id === id)!
                  // Takes the currency along with a value, so an amount keeps its meaning. Picking
                  // the deal that stays writes its own values, which overrides an earlier pick.
                  const taken = parts.map((each) => [each, from[each]])
                  onChange({ ...fields, ...Object.fromEntries(taken) })
                }}
                options={held.map((deal) => ({ value: deal.id, label: write(deal, key) }))}
              />
            </Field>
          )
        })}
      </div>
    </Collapsible>
  )
}
