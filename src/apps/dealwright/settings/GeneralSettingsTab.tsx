/*
 * Sets how a workspace shows money, numbers, dates and time. Each choice is written the moment it
 * is clicked, and there is no save button. The currency is a setting of this app, while the
 * notations and the time zone go through the workspace's notation and hold in its other apps, too.
 * Those can be changed here only by someone who may manage the workspace; others see the current
 * value with a note.
 */
import { Check } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { cn } from '#core/ui/cn.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { TimezonePicker } from '#core/ui/TimezonePicker.tsx'
import { changeNotation } from '#core/workspaces/notation.ts'
import { currencyTable } from '#lib/currency.ts'
import { type NotationChoice, notationChoices } from '#lib/notation.ts'
import { RatesDialog } from '../parts/RatesDialog.tsx'
import { useCrm } from '../records/crm.ts'
import { saveSetting } from '../records/settings.ts'
import { SettingsSection } from './SettingsSection.tsx'

export default function GeneralSettingsTab() {
  // The workspace id falls back to an empty string, because the calls and the dialog below take a
  // string.
  const { settings, workspaceId = '', zone, canManage, deals } = useCrm()
  const { currency } = settings
  // Opens the dialog for exchange rates. Its button appears only if some deal has another currency
  // than the chosen one, as there is nothing to convert otherwise.
  const [isRating, setRating] = useState(false)
  // Used by the quick choices and by the full picker, so both write the same setting.
  const setCurrency = (code: string) => saveSetting(workspaceId, 'currency', code)
  // The quick choices are the first seven rows of the table, so its order decides which currencies
  // are offered here.
  const common = currencyTable.slice(0, 7)
  // Makes sure the current currency is among the buttons. If it is one of the first seven, these
  // stay as they are. If it stands tenth in the table, it is added as an eighth button. A code
  // that the table lacks adds nothing, and no button is then marked as chosen.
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
      <NotationSection
        title="Number Format"
        description="Choose how numbers are displayed"
        choice="number_format"
      />
      <NotationSection
        title="Date Format"
        description="Choose how dates are displayed"
        choice="date_format"
      />
      <SettingsSection
        title="Timezone"
        description="Your workspace timezone for scheduling and deadlines"
      >
        {canManage ? (
          <TimezonePicker
            value={zone}
            onChange={(timezone) => changeNotation(workspaceId, { timezone })}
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
      {isRating && (
        <RatesDialog
          workspaceId={workspaceId}
          base={currency}
          currencies={deals.map((deal) => deal.currency)}
          onClose={() => setRating(false)}
        />
      )}
    </>
  )
}

interface NotationSectionProps {
  title: string
  description: string
  /**
   * Used twice: to look up the possible values and their wording, and as the key under which the
   * chosen value is read and written.
   */
  choice: NotationChoice
}

/** How every app of the workspace writes one thing. */
function NotationSection({ title, description, choice }: NotationSectionProps) {
  // Without the right to manage, the choices stay visible but disabled, and the line beneath says
  // who can change them.
  const { workspaceId = '', canManage } = useCrm()
  // The chosen value is read from the notation in force, not from state kept here, so the mark
  // moves only once a change has arrived there.
  const { notation } = useNotation()
  return (
    <SettingsSection title={title} description={description}>
      <div className="flex flex-wrap gap-2">
        {Object.entries(notationChoices[choice]).map(([value, words]) => (
          <Choice
            key={value}
            isChosen={value === notation[choice]}
            isOpen={canManage}
            onChoose={() => changeNotation(workspaceId, { [choice]: value })}
            className="px-4"
          >
            {words}
          </Choice>
        ))}
      </div>
      <p className="text-muted-foreground text-xs">
        It holds in every app of the workspace
        {canManage ? ', and for files that leave it open.' : '; an admin can change it.'}
      </p>
    </SettingsSection>
  )
}

/**
 * What one toggle needs. The parent decides which is chosen, and the button keeps no state.
 */
interface ChoiceProps {
  isChosen: boolean
  /**
   * True when left out. False disables the button but still shows whether it is the chosen one.
   */
  isOpen?: boolean
  onChoose: () => void
  className?: string
  children: React.ReactNode
}

/**
 * One button of a group in which the chosen one is marked by border, tint and a tick. The tick is
 * hidden from screen readers, which learn the state from aria-pressed instead. It is placed
 * absolutely, so the button does not change size when chosen. A click on the chosen one still
 * calls onChoose.
 */
const Choice = ({ isChosen, isOpen = true, onChoose, className, children }: ChoiceProps) => (
  <button
    type="button"
    aria-pressed={isChosen}
    disabled={!isOpen}
    onClick={onChoose}
    className={cn(
      'relative flex items-center rounded-md border px-3 py-2 tabular-nums hover:not-disabled:bg-accent',
      isChosen && 'border-primary bg-primary-tint',
      className,
    )}
  >
    {children}
    {isChosen && <Check aria-hidden className="absolute top-1 right-1 size-3.5 text-primary" />}
  </button>
)
