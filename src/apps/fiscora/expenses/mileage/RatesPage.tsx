import { CirclePlus, Gauge } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { distanceUnit } from '#lib/expenses/mileage.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { RateDialog } from './RateDialog.tsx'
import { type Rate, useMileage } from './useMileage.ts'

export default function RatesPage() {
  const formats = useFinanceFormats()
  const canEdit = useMay('purchases.edit')
  const mileage = useMileage()
  const [edited, setEdited] = useState<Rate | true>()
  const add: Command = {
    id: 'mileage-rate.add',
    label: 'Add rate',
    icon: CirclePlus,
    shortcut: 'n',
    available: canEdit,
    run: () => setEdited(true),
  }
  useCommands([add])
  const period = ({ effective_from: from, effective_to: to }: Rate) =>
    `${from ? ` • from ${formats.day(from)}` : ''}${to ? ` → ${formats.day(to)}` : ' (open-ended)'}`

  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          A trip is paid at the newest rate that applies on its day.
        </p>
        {canEdit && <CommandButton command={add} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      <QueryView
        query={mileage.rates.query}
        failure="The rates could not be loaded."
        empty={
          <EmptyState
            icon={Gauge}
            title="No rates yet — add one to start logging trips."
            command={add}
          />
        }
      >
        {(rates) => (
          <ul className="divide-y rounded-lg border bg-card">
            {rates.map((rate) => (
              <li key={rate.id} className="flex items-center gap-3 px-4 py-2.5">
                <div className="min-w-0 flex-1">
                  <p className="flex items-center gap-2">
                    <span className="truncate font-medium">{rate.name}</span>
                    {!rate.is_active && <Badge>Inactive</Badge>}
                  </p>
                  <p className="truncate text-muted-foreground tabular-nums">
                    {`${writeFigure(rate.rate_per_unit, 4)} ${rate.currency} / ${distanceUnit(rate.unit)}`}
                    {period(rate)}
                  </p>
                </div>
                {canEdit && (
                  <>
                    <Button size="sm" variant="ghost" onClick={() => setEdited(rate)}>
                      Edit
                    </Button>
                    <Button size="sm" variant="outline" onClick={() => mileage.switchRate(rate)}>
                      {rate.is_active ? 'Deactivate' : 'Activate'}
                    </Button>
                  </>
                )}
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {edited && (
        <RateDialog
          {...(edited !== true && { rate: edited })}
          onSave={mileage.saveRate}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
