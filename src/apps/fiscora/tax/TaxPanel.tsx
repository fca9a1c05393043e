import { Plus, X } from 'lucide-react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Section } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import type { FinanceSettings } from '#lib/ledger/financeSettings.ts'
import { toNumber } from '#lib/number.ts'
import { SettingsSave } from '../settings/SettingsSave.tsx'
import { useSettingsObject } from '../settings/useSettingsObject.ts'
import { TaxRates } from './TaxRates.tsx'

type TaxSettings = FinanceSettings['tax']
type Registration = TaxSettings['registrations'][number]

const schemes = [
  { value: 'standard', label: 'Standard' },
  { value: 'flat_rate', label: 'Flat-rate scheme' },
  { value: 'exempt', label: 'Exempt' },
]
const places = [
  { value: 'destination', label: 'Where the customer is' },
  { value: 'origin', label: 'Where the company is' },
]
const pauses = [
  { value: 'monthly', label: 'Every month' },
  { value: 'quarterly', label: 'Every quarter' },
  { value: 'yearly', label: 'Every year' },
]

export default function TaxPanel() {
  const state = useSettingsObject('tax')
  const { values, edit, save, canSave } = state
  const setRegistration = (id: string, changes: Partial<Registration>) =>
    edit({
      registrations: values.registrations.map((each) =>
        each.id === id ? { ...each, ...changes } : each,
      ),
    })
  const addRegistration = () =>
    edit({
      registrations: [
        ...values.registrations,
        { id: crypto.randomUUID().slice(0, 8), country: '', number: '', scheme: 'standard' },
      ],
    })
  const check = ({ registrations, withholding_rate }: TaxSettings) => {
    if (registrations.some(({ number }) => !number.trim())) return 'Each registration has a number'
    if (withholding_rate < 0 || withholding_rate > 100) {
      return 'The withholding rate is a percentage between 0 and 100'
    }
  }
  return (
    <div className="flex flex-col gap-8">
      <Section
        title="Rates"
        description="What invoices, bills and bank transactions choose from. Each change counts at once."
      >
        <TaxRates />
      </Section>
      <Section
        title="Registrations and rules"
        description="Kept for your returns and your accountant. Documents follow the rates above alone."
      >
        <fieldset disabled={!canSave}>
          <SettingList title="Registrations">
            {values.registrations.map((registration) => (
              <div key={registration.id} className="flex items-center gap-2">
                <Input
                  aria-label="Country or region"
                  placeholder="Country or region"
                  value={registration.country}
                  onValueChange={(country) => setRegistration(registration.id, { country })}
                />
                <Input
                  aria-label="Registration number"
                  placeholder="Registration number"
                  value={registration.number}
                  onValueChange={(number) => setRegistration(registration.id, { number })}
                />
                <Select
                  aria-label="Scheme"
                  className="w-44 shrink-0"
                  value={registration.scheme}
                  options={schemes}
                  onValueChange={(scheme) => setRegistration(registration.id, { scheme })}
                />
                <IconButton
                  icon={X}
                  size="icon-sm"
                  label="Remove this registration"
                  onClick={() =>
                    edit({
                      registrations: values.registrations.filter(
                        ({ id }) => id !== registration.id,
                      ),
                    })
                  }
                />
              </div>
            ))}
            <div>
              <Button variant="ghost" size="sm" onClick={addRegistration}>
                <Plus aria-hidden /> Add a registration
              </Button>
            </div>
          </SettingList>
          <SettingList title="Rules">
            <Field label="Place of supply" layout="row">
              <Select
                className="w-52"
                value={values.place_of_supply}
                options={places}
                onValueChange={(place_of_supply) => edit({ place_of_supply })}
              />
            </Field>
            <Field
              label="Returns are due"
              help="You are told when such a period is over."
              layout="row"
            >
              <Select
                className="w-52"
                value={values.filing_frequency}
                options={pauses}
                onValueChange={(filing_frequency) => edit({ filing_frequency })}
              />
            </Field>
            <Field label="Prices include tax" layout="row">
              <Switch
                checked={values.prices_include_tax}
                onCheckedChange={(prices_include_tax) => edit({ prices_include_tax })}
              />
            </Field>
            <Field label="Reverse charge" layout="row">
              <Switch
                checked={values.reverse_charge}
                onCheckedChange={(reverse_charge) => edit({ reverse_charge })}
              />
            </Field>
            <Field label="Withholding tax" layout="row">
              <Switch
                checked={values.withholding_enabled}
                onCheckedChange={(withholding_enabled) => edit({ withholding_enabled })}
              />
            </Field>
            {values.withholding_enabled && (
              <Field label="Withholding rate" layout="row">
                <NumericInput
                  className="w-52"
                  value={String(values.withholding_rate)}
                  step="0.01"
                  suffix="%"
                  onChange={(rate) => edit({ withholding_rate: toNumber(rate) })}
                />
              </Field>
            )}
          </SettingList>
        </fieldset>
        <SettingsSave state={state} onSave={() => save({ success: 'Tax settings saved', check })} />
      </Section>
    </div>
  )
}
