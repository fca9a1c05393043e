import { useMemo } from 'react'
import { useEdits } from '#core/frame/useEdits.ts'
import { type FinanceSettings, readFinanceSettings } from '#lib/ledger/financeSettings.ts'
import type { JsonObject } from '#lib/read.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { saveCompanySettings } from '../frame/companies.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { type Saving, saveChecked } from './saveChecked.ts'

/**
 * The working copy of one group of the company's settings: the stored values, and the user's edits over them.
 * Saving leaves every other group alone.
 */
export function useSettingsObject<Key extends keyof FinanceSettings>(key: Key) {
  const company = useActiveCompany()
  const canSave = useMay('settings.edit')
  const settings = company?.settings
  const stored = useMemo(() => readFinanceSettings(settings, key), [settings, key])
  const { values, changed, edit, discard, settle } = useEdits(`fiscora-${key}`, stored)

  const save = async (saving: Saving<FinanceSettings[Key]>): Promise<boolean> => {
    if (!company) return false
    return saveChecked(values, saving, async () => {
      await saveCompanySettings(company.id, { [key]: values } as JsonObject)
      await settle('ledgra_companies')
    })
  }

  return { values, changed, edit, discard, save, canSave, isDirty: changed.length > 0 }
}
