import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { useCrm } from '../records/crm.ts'
import { ownRates, saveOwnRates } from '../records/settings.ts'

interface RatesDialogProps {
  workspaceId: string
  onClose: () => void
}

/** The workspace's own exchange rates, for the currencies in which it sells. */
export function RatesDialog({ workspaceId, onClose }: RatesDialogProps) {
  const { deals, settings } = useCrm()
  const { currency: base } = settings
  const { data: own } = useQuery(ownRates(workspaceId, base))
  const [typed, setTyped] = useState<Readonly<Record<string, string>>>({})
  const used = [...new Set(deals.map(({ currency }) => currency))].filter((code) => code !== base)
  return (
    <FormDialog
      size="sm"
      title="Exchange rates"
      description={`Sums are in ${base}. Where nothing is entered, the rate of the day counts, as far as one is known.`}
      submitLabel="Save"
      canSubmit={own !== undefined}
      onClose={onClose}
      onSubmit={async () => {
        const wrong = Object.entries(typed).filter(([, rate]) => rate !== '' && !(Number(rate) > 0))
        if (wrong.length) {
          return Object.fromEntries(wrong.map(([code]) => [code, 'A rate is above zero.']))
        }
        await saveOwnRates(workspaceId, base, typed)
      }}
    >
      {used.sort().map((code) => (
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
