import { X } from 'lucide-react'
import { useState } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { findCurrency } from '#lib/currency.ts'
import type { AccountType } from '#lib/ledger/accounts.ts'
import type { FinanceSettings } from '#lib/ledger/financeSettings.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { financeToast } from '../kit/financeToast.ts'
import { accounts } from '../ledger/accounts/accounts.ts'
import { SettingsSave } from '../settings/SettingsSave.tsx'
import { useSettingsObject } from '../settings/useSettingsObject.ts'

const cadences = [
  { value: 'daily', label: 'Every day' },
  { value: 'weekly', label: 'Every week' },
  { value: 'manual', label: 'Only when asked' },
]

const results: [
  key: keyof FinanceSettings['fx'] & `${string}_account`,
  label: string,
  AccountType,
][] = [
  ['realized_gain_account', 'Gains on payments', 'revenue'],
  ['realized_loss_account', 'Losses on payments', 'expense'],
  ['unrealized_gain_account', 'Gains on open balances', 'revenue'],
  ['unrealized_loss_account', 'Losses on open balances', 'expense'],
]

export default function MultiCurrencyPanel() {
  const state = useSettingsObject('fx')
  const { values, edit, save, canSave } = state
  const { currency: base } = useFinanceFormats()
  const { companyId } = useCompanyContext()
  const chart = accounts.useList(companyId).rows
  const [typed, setTyped] = useState('')
  const enabled = values.enabled_currencies

  const add = (text: string) => {
    const code = text.trim().toUpperCase()
    if (code.length !== 3) {
      financeToast.error('Currency codes must be 3 letters (ISO 4217)')
    } else if (enabled.includes(code)) {
      financeToast.info(`${code} is already enabled`)
    } else {
      edit({ enabled_currencies: [...enabled, code] })
      setTyped('')
      financeToast.success(`${code} enabled`, { description: findCurrency(code)?.name })
    }
  }
  const check = ({ enabled_currencies }: FinanceSettings['fx']) =>
    enabled_currencies.includes(base) ? undefined : 'Base currency must be in the enabled list'

  return (
    <>
      <fieldset disabled={!canSave}>
        <SettingList title="Currencies">
          {enabled.map((code) => (
            <div key={code} className="flex items-center gap-3">
              <span className="w-10 font-medium">{code}</span>
              <span className="flex-1 truncate text-muted-foreground">
                {findCurrency(code)?.name}
                {code === base && ' · the company’s own'}
              </span>
              {code !== base && (
                <IconButton
                  icon={X}
                  size="icon-sm"
                  label={`Remove ${code}`}
                  onClick={() =>
                    edit({ enabled_currencies: enabled.filter((each) => each !== code) })
                  }
                />
              )}
            </div>
          ))}
          <div className="flex flex-wrap items-center gap-2">
            <Input
              aria-label="Currency code"
              placeholder="Code, as in CHF"
              className="w-36"
              value={typed}
              onValueChange={setTyped}
              onKeyDown={(event) => {
                if (event.key !== 'Enter') return
                event.preventDefault()
                add(typed)
              }}
            />
            <Button variant="outline" size="sm" disabled={!typed.trim()} onClick={() => add(typed)}>
              Add
            </Button>
            <CurrencyPicker
              aria-label="Choose a currency to add"
              value=""
              onChange={add}
              className="ml-auto w-44"
            />
          </div>
        </SettingList>
        <SettingList title="Exchange rates">
          <Field
            label="Fetch new rates"
            help="Begins once rates were fetched for the first time."
            layout="row"
          >
            <Select
              className="w-52"
              value={values.refresh_cadence}
              options={cadences}
              onValueChange={(refresh_cadence) => edit({ refresh_cadence })}
            />
          </Field>
        </SettingList>
        <SettingList title="Where differences are booked">
          {results.map(([key, label, type]) => (
            <Field key={key} label={label} layout="row">
              <Combobox
                className="w-64"
                value={values[key]}
                options={chart
                  .filter((each) => each.is_active && each.code && each.account_type === type)
                  .map(({ code, name }) => ({ value: code!, text: `${code} ${name}` }))}
                onValueChange={(code) => edit({ [key]: code })}
              />
            </Field>
          ))}
        </SettingList>
      </fieldset>
      <SettingsSave
        state={state}
        onSave={() => save({ success: 'Multi-currency settings saved', check })}
      />
    </>
  )
}
