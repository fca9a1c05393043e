import { useMemo } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { useEdits } from '#core/frame/useEdits.ts'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { monthNames } from '#lib/day.ts'
import { readFinanceSettings } from '#lib/ledger/financeSettings.ts'
import { readObject } from '#lib/read.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useActiveCompany, useUpdateCompany } from '../frame/useCompanies.ts'
import { financeToast } from '../kit/financeToast.ts'
import { ChoiceRow } from '../settings/rows.tsx'
import { SettingsSave } from '../settings/SettingsSave.tsx'

const months = Object.fromEntries(monthNames.map((name, at) => [String(at + 1), name]))
const roundings = {
  half_up: 'Round half up (standard)',
  half_even: "Banker's rounding (half-even)",
  down: 'Always round down',
  up: 'Always round up',
}

export default function PreferencesPanel() {
  const company = useActiveCompany()
  const canSave = useMay('settings.edit')
  const updateCompany = useUpdateCompany()
  const stored = useMemo(() => {
    return {
      fiscal_year_start: company?.fiscal_year_start ?? 1,
      base_currency: company?.base_currency ?? 'USD',
      rounding: readFinanceSettings(company?.settings, 'preferences').rounding,
    }
  }, [company])
  const { values, changed, edit, discard, settle } = useEdits('fiscora-preferences', stored)

  const save = async () => {
    if (!company) return
    const settings = readObject(company.settings)
    try {
      await updateCompany.mutateAsync({
        id: company.id,
        ...(changed.includes('fiscal_year_start') && {
          fiscal_year_start: values.fiscal_year_start,
        }),
        ...(changed.includes('base_currency') && { base_currency: values.base_currency }),
        settings: {
          ...settings,
          preferences: { ...readObject(settings.preferences), rounding: values.rounding },
        },
      })
    } catch {
      // Told by the change itself.
      return
    }
    await settle('ledgra_companies')
    financeToast.success('Preferences saved')
  }

  return (
    <>
      <SettingList>
        <ChoiceRow
          label="Fiscal year begins in"
          help="Reports and yearly numbers follow it."
          value={String(values.fiscal_year_start)}
          options={months}
          onChange={(month) => edit({ fiscal_year_start: Number(month) })}
        />
        <Field
          label="Currency of the books"
          help="Stays as it is once something is posted."
          layout="row"
        >
          <div className="w-60">
            <CurrencyPicker
              value={values.base_currency}
              onChange={(base_currency) => edit({ base_currency })}
            />
          </div>
        </Field>
        <ChoiceRow
          label="Rounding"
          help="Of amounts and taxes on new invoices, bills and other documents."
          value={values.rounding}
          options={roundings}
          onChange={(rounding) => edit({ rounding })}
        />
      </SettingList>
      <SettingsSave state={{ isDirty: changed.length > 0, canSave, discard }} onSave={save} />
    </>
  )
}
