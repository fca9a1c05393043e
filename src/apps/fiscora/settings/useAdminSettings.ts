import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useEdits } from '#core/frame/useEdits.ts'
import type { Json } from '#lib/database.generated.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { type Saving, saveChecked } from './saveChecked.ts'

type Key = 'security' | 'notifications'

const adminSettingsOf = (companyId: string | null, key: Key) =>
  tableQuery({
    key: ['fiscora-admin-settings', companyId, key],
    tables: ['ledgra_admin_settings'],
    enabled: companyId !== null,
    read: async () => {
      const row = dataOf(
        await supabase
          .from('ledgra_admin_settings')
          .select('value')
          .match({ company_id: companyId, key })
          .maybeSingle(),
      )
      return row?.value ?? null
    },
  })

interface SavingWithSecrets<Values> extends Saving<Values> {
  /** Written and never read again; null takes one away. */
  secrets?: Record<string, string | null>
  /** What is kept of the values, where that isn't all of them. */
  written?: Values
}

/** As `useSettingsObject`, for what only admins of the company read. `read` completes what is stored. */
export function useAdminSettings<Values extends object>(
  key: Key,
  read: (stored: unknown) => Values,
) {
  const { companyId } = useCompanyContext()
  const canSave = useMay('admin')
  const query = useQuery(adminSettingsOf(companyId, key))
  const stored = useMemo(() => read(query.data), [read, query.data])
  const { values, changed, edit, discard, settle } = useEdits(`fiscora-${key}`, stored)

  const save = async ({ secrets = {}, written = values, ...saving }: SavingWithSecrets<Values>) =>
    companyId !== null &&
    saveChecked(values, saving, async () => {
      await write({
        run: () =>
          callDatabase('ledgra_save_admin_settings', {
            p_company_id: companyId,
            p_key: key,
            p_value: written as Json,
            p_secrets: secrets,
          }),
        changes: ['ledgra_admin_settings', 'ledgra_audit_log'],
        failure: false,
      })
      await settle('ledgra_admin_settings')
    })

  return { values, edit, discard, save, canSave, isDirty: changed.length > 0, query }
}
