import { useMemo } from 'react'
import { useEdits } from '#core/frame/useEdits.ts'
import { isObject, type JsonObject, readObject } from '#lib/read.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { saveCompanySettings } from '../frame/companies.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { type Saving, saveChecked } from './saveChecked.ts'

/**
 * The working copy of the object that a panel keeps under its key in the company's settings: the defaults,
 * the stored values over them, and the user's edits over those. Saving leaves every other key alone.
 */
export function useSettingsObject<Values extends object>(key: string, defaults: Values) {
  const company = useActiveCompany()
  const canSave = useMay('settings.edit')
  const own = readObject(company?.settings)[key]
  const stored = useMemo(
    () => ({ ...defaults, ...(isObject(own) ? own : {}) }) as Values,
    [defaults, own],
  )
  const { values, changed, edit, discard, settle } = useEdits(`fiscora-${key}`, stored)

  const save = async (saving: Saving<Values>): Promise<boolean> => {
    if (!company) return false
    return saveChecked(values, saving, async () => {
      await saveCompanySettings(company.id, { [key]: values } as JsonObject)
      await settle('ledgra_companies')
    })
  }

  return { values, edit, discard, save, canSave, isDirty: changed.length > 0 }
}
