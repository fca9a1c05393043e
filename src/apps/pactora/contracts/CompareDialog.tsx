/*
 * Shows the fields of two contracts in a table and marks where they differ. The comparison itself
 * is done by `compareContractFields`; this dialog gives it `say`, which words a value for the
 * reader, and then filters the rows. It only reads, so closing is all that it reports back.
 */
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Switch } from '#core/ui/Switch.tsx'
import {
  type ComparedContract,
  type ComparedField,
  compareContractFields,
} from '#lib/contracts/compareContracts.ts'
import {
  contractPriorities,
  contractStatuses,
  contractTypes,
  kindOf,
} from '#lib/contracts/contracts.ts'
import type { Contract } from '../records/contracts.ts'

const words = { added: 'Added', removed: 'Removed', modified: 'Differs' }

/**
 * Fields whose stored value is a key with a label of its own. A field that isn't listed here is
 * worded by the other rules in `say`, or not at all.
 */
const kinds: Partial<Record<ComparedField, Readonly<Record<string, { label: string }>>>> = {
  contract_type: contractTypes,
  status: contractStatuses,
  priority: contractPriorities,
}

interface CompareDialogProps {
  left: Contract
  right: Contract
  onClose: () => void
}

/** Two contracts side by side, field by field. */
export function CompareDialog({ left, right, onClose }: CompareDialogProps) {
  const [hidesSame, setHidesSame] = useState(true)
  const { day, money } = useNotation()
  // Tries the rules in order: label, date, money. Undefined comes back for an empty value and also
  // for a field that none of the rules covers, such as plain text.
  const say = (contract: ComparedContract, field: ComparedField) => {
    const value = contract[field]
    // Spelled out instead of testing for a falsy value, so that an amount of 0 still reads as
    // money and doesn't count as empty.
    if (value === null || value === undefined || value === '') return
    // A key that `kindOf` finds no entry for falls through to the rules below.
    const kind = kinds[field] && kindOf(kinds[field], String(value))
    if (kind) return kind.label
    // Goes by the name of the field: `expiration_date` ends in `_date` and is written as a day.
    if (field.endsWith('_date')) return day(String(value))
    // Each side is worded with its own currency, so equal amounts in different currencies read
    // differently.
    return field === 'value' ? money(Number(value), String(contract.currency)) : undefined
  }
  const fields = compareContractFields(left, right, say)
  // Filtering happens after the comparison, so the switch only changes what is shown and compares
  // nothing differently.
  const shown = hidesSame ? fields.filter(({ changed }) => changed) : fields
  return (
    <Dialog open isLive onOpenChange={onClose} size="lg" title="Compare contracts">
      <DialogBody className="flex flex-col gap-3">
        <Switch label="Only what differs" checked={hidesSame} onCheckedChange={setHidesSame} />
        <table className="w-full table-fixed">
          <thead className="text-left text-muted-foreground text-xs">
            <tr className="border-b *:py-1.5 *:pr-3 *:font-medium">
              <th className="w-1/4">Field</th>
              <th>{left.contract_number ?? 'First'}</th>
              <th>{right.contract_number ?? 'Second'}</th>
              <th className="w-20" aria-label="Kind of difference" />
            </tr>
          </thead>
          <tbody>
            {shown.map(({ field, label, left: one, right: other, changed, changeType }) => (
              <tr key={field} className="border-b align-top *:py-2 *:pr-3">
                <th className="text-left font-normal text-muted-foreground">{label}</th>
                <td className="wrap-anywhere">{one}</td>
                <td className={cn('wrap-anywhere', changed && 'font-medium')}>{other}</td>
                <td>{changeType && <Badge>{words[changeType]}</Badge>}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </DialogBody>
    </Dialog>
  )
}
