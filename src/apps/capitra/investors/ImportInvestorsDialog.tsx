/*
 * Turns the rows of a file into investors and drops those that are known before anything is added.
 * One function does the sorting out for both the preview and the import, so the announced count
 * and the result follow the same rule.
 */
import { useCallback } from 'react'
import { TableImportDialog } from '#core/tables/TableImportDialog.tsx'
import { counted } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { nameKey } from '#lib/text.ts'
import type { NewInvestor } from '../records/actions.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { type Found, investorFileFields, investorOf } from './investorFile.ts'

/** Adds the investors of a file to the round. Those who are there already, by address or by name and firm, are left alone. */
export function ImportInvestorsDialog({ onClose }: { onClose: () => void }) {
  const { investors, importInvestors } = useFundraiseState()
  const isNew = useCallback(
    (records: readonly Found[]) => {
      // An investor has one or two keys: name with firm, and the address if there is one. A
      // missing firm counts as empty.
      const keysOf = ({ name, firm = '', email = '' }: NewInvestor) => [
        `${nameKey(name)}\n${nameKey(firm)}`,
        ...(email ? [nameKey(email)] : []),
      ]
      const seen = new Set(investors.flatMap(keysOf))
      return records.map(investorOf).filter((investor) => {
        const keys = keysOf(investor)
        // One shared key is enough, so the same address under another name is left out too. Keys
        // of accepted rows join the set, so of two equal rows in the file only the first is added.
        if (keys.some((key) => seen.has(key))) return false
        for (const key of keys) seen.add(key)
        return true
      })
    },
    [investors],
  )
  return (
    <TableImportDialog
      title="Import investors"
      noun="investor"
      fields={investorFileFields}
      plan={(records) => {
        const fresh = isNew(records).length
        const rest = records.length - fresh
        return (
          <p className="text-muted-foreground">
            {counted(fresh, 'investor')} will be added
            {rest > 0 && `; ${counted(rest, 'row')} left out, as they are here already`}.
          </p>
        )
      }}
      onImport={async (records) => {
        // Worked out again at import, against the investors known by then.
        const fresh = isNew(records)
        await importInvestors(fresh)
        // Comes after the wait, so a failed import announces no success.
        toast.success(`Added ${counted(fresh.length, 'investor')}`)
      }}
      onClose={onClose}
    />
  )
}
