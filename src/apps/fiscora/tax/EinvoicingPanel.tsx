import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { FinanceSettings } from '#lib/ledger/financeSettings.ts'
import { einvoiceRegimes } from '#lib/trade/einvoice.ts'
import { SettingsSave } from '../settings/SettingsSave.tsx'
import { useSettingsObject } from '../settings/useSettingsObject.ts'

const regimes = [
  { value: '', label: 'None' },
  ...einvoiceRegimes.map(({ id, label }) => ({ value: id, label })),
]

/** The code on an invoice holds the seller's number, so a wrong one makes every invoice invalid. */
const check = ({ regime, vatNumber, sellerName }: FinanceSettings['einvoicing']) => {
  if (regime !== 'sa_zatca') return undefined
  if (!/^3\d{13}3$/.test(vatNumber.trim())) {
    return 'The VAT number has 15 digits and begins and ends with 3'
  }
  return sellerName.trim() ? undefined : 'Enter the name of the seller'
}

export default function EinvoicingPanel() {
  const state = useSettingsObject('einvoicing')
  const { values, edit, save, canSave } = state
  return (
    <>
      <fieldset disabled={!canSave}>
        <SettingList>
          <Field label="Rules of" layout="row">
            <Select
              className="w-64"
              value={values.regime}
              options={regimes}
              onValueChange={(regime) => edit({ regime })}
            />
          </Field>
          {values.regime && (
            <>
              <Field label="VAT number" layout="row">
                <Input
                  className="w-64"
                  value={values.vatNumber}
                  onValueChange={(vatNumber) => edit({ vatNumber })}
                />
              </Field>
              <Field label="Seller name" help="As it is registered." layout="row">
                <Input
                  className="w-64"
                  value={values.sellerName}
                  onValueChange={(sellerName) => edit({ sellerName })}
                />
              </Field>
            </>
          )}
        </SettingList>
      </fieldset>
      <SettingsSave
        state={state}
        onSave={() => save({ success: 'E-invoicing settings saved', check })}
      />
    </>
  )
}
