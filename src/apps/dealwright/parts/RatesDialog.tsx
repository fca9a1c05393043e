/*
 * Lets people enter what one unit of each used currency is worth in the base currency. Stored
 * rates come from a query, and what is typed is kept apart from them until it is saved. Saving
 * waits until the stored rates are there.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { ownRates, saveOwnRates } from '../records/settings.ts'

interface RatesDialogProps {
  workspaceId: string
  /** The currency of the sums, and those that are to be worth something in it. */
  base: string
  currencies: readonly string[]
  onClose: () => void
}

/** The workspace's own exchange rates, for the currencies that it uses. */
export function RatesDialog({ workspaceId, base, currencies, onClose }: RatesDialogProps) {
  const { data: own } = useQuery(ownRates(workspaceId, base))
  // Holds just the fields that were touched. An emptied field is '' here and stays empty, as ??
  // falls back to the stored rate for a missing entry alone.
  const [typed, setTyped] = useState<Readonly<Record<string, string>>>({})
  // A currency with a stored rate stays listed even if nothing uses it now. With the base USD, the
  // currencies EUR, USD, EUR and a stored rate for GBP, this gives EUR and GBP.
  const used = [...new Set([...currencies, ...Object.keys(own ?? {})])]
    .filter((code) => code !== base)
    .sort()
  return (
    <FormDialog
      size="sm"
      title="Exchange rates"
      description={`Sums are in ${base}. Where nothing is entered, the rate of the day counts, as far as one is known.`}
      submitLabel="Save"
      canSubmit={own !== undefined}
      onClose={onClose}
      onSubmit={async () => {
        // The negated comparison also catches what is no number, since NaN > 0 is false. An empty
        // text passes, so that a rate can be cleared.
        const wrong = Object.entries(typed).filter(([, rate]) => rate !== '' && !(Number(rate) > 0))
        if (wrong.length) {
          return Object.fromEntries(wrong.map(([code]) => [code, 'A rate is above zero.']))
        }
        await saveOwnRates(workspaceId, base, typed)
      }}
    >
      {used.map((code) => (
        <Field key={code} name={code} label={`1 ${code} is worth`}>
          <NumericInput
            step="any"
            noFormat
            value={typed[code] ?? String(own?.[code] ?? '')}
            onChange={(rate) => setTyped((before) => ({ ...before, [code]: rate }))}
            suffix={base}
          />
        </Field>
      ))}
    </FormDialog>
  )
}
