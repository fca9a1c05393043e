import { Check } from 'lucide-react'
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { cn } from '#core/ui/cn.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { TimezonePicker } from '#core/ui/TimezonePicker.tsx'
import { currencyTable } from '#lib/currency.ts'
import { dateFormats } from '#lib/deals/dealSettings.ts'
import { writeDayAs } from '../parts/dayFormat.ts'
import { RatesDialog } from '../parts/RatesDialog.tsx'
import { useCrm } from '../records/crm.ts'
import { saveSetting } from '../records/settings.ts'
import { SettingsSection } from './SettingsSection.tsx'

const setTimezone = (workspaceId: string, timezone: string) =>
  write({
    run: async () => {
      const table = supabase.from('workspaces')
      const rows = dataOf(await table.update({ timezone }).eq('id', workspaceId).select('id'))
      if (!rows?.length) {
        throw new BackendError('refused', 'Only an admin can change the workspace’s time zone.')
      }
    },
    changes: ['workspaces'],
    success: 'Time zone changed',
  })

export default function GeneralSettingsTab() {
  const { settings, workspaceId = '', zone, canManage, deals } = useCrm()
  const { currency, dateFormat } = settings
  const [isRating, setRating] = useState(false)
  const setCurrency = (code: string) => saveSetting(workspaceId, 'currency', code)
  const common = currencyTable.slice(0, 7)
  const shown = common.some(({ code }) => code === currency)
    ? common
    : [...common, ...currencyTable.filter(({ code }) => code === currency)]
  return (
    <>
      <SettingsSection
        title="Currency"
        description="Set the default currency for deal values"
        action={
          deals.some((deal) => deal.currency !== currency) && (
            <Button variant="outline" size="sm" onClick={() => setRating(true)}>
              Exchange rates
            </Button>
          )
        }
      >
        <div className="flex flex-wrap gap-2">
          {shown.map(({ code, symbol }) => (
            <Choice
              key={code}
              isChosen={code === currency}
              onChoose={() => setCurrency(code)}
              className="w-20 flex-col"
            >
              <span className="font-semibold text-lg">{symbol}</span>
              <span className="text-muted-foreground text-xs">{code}</span>
            </Choice>
          ))}
        </div>
        <div className="flex flex-wrap items-center gap-3">
          <span className="text-muted-foreground">Another one</span>
          <div className="w-64">
            <CurrencyPicker value={currency} onChange={setCurrency} />
          </div>
        </div>
        <p className="text-muted-foreground text-xs">
          Sums are shown in it. Deals, goals and costs keep the currency in which they were entered.
        </p>
      </SettingsSection>
      <SettingsSection title="Date Format" description="Choose how dates are displayed">
        <div className="flex flex-wrap gap-2">
          {dateFormats.map((each) => (
            <Choice
              key={each}
              isChosen={each === dateFormat}
              onChoose={() => saveSetting(workspaceId, 'dateFormat', each)}
              className="flex-col px-4"
            >
              <span>{each}</span>
              <span className="text-muted-foreground text-xs">
                {writeDayAs(each)('2027-03-31')}
              </span>
            </Choice>
          ))}
        </div>
        <p className="text-muted-foreground text-xs">
          Dates in files are read in the same way, where a file leaves it open.
        </p>
      </SettingsSection>
      <SettingsSection
        title="Timezone"
        description="Your workspace timezone for scheduling and deadlines"
      >
        {canManage ? (
          <TimezonePicker
            value={zone}
            onChange={(timezone) => setTimezone(workspaceId, timezone)}
            placeholder="Select timezone"
          />
        ) : (
          <Notice>
            {zone.replaceAll('_', ' ')}. It holds in every app of the workspace; an admin can change
            it.
          </Notice>
        )}
        <p className="text-muted-foreground text-xs">
          Months and quarters begin and end by it, so that March has one result in every office.
        </p>
      </SettingsSection>
      {isRating && <RatesDialog workspaceId={workspaceId} onClose={() => setRating(false)} />}
    </>
  )
}

interface ChoiceProps {
  isChosen: boolean
  onChoose: () => void
  className?: string
  children: React.ReactNode
}

const Choice = ({ isChosen, onChoose, className, children }: ChoiceProps) => (
  <button
    type="button"
    aria-pressed={isChosen}
    onClick={onChoose}
    className={cn(
      'relative flex items-center rounded-md border px-3 py-2 tabular-nums hover:bg-accent',
      isChosen && 'border-primary bg-primary-tint',
      className,
    )}
  >
    {children}
    {isChosen && <Check aria-hidden className="absolute top-1 right-1 size-3.5 text-primary" />}
  </button>
)
