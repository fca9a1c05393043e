import { useMemo } from 'react'
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { inOwnCurrency } from '#lib/equity/conversion.ts'
import { useEquitySettings } from '../frame/settings/useEquitySettings.ts'

export type SafeInstrument = Row<'sharewick_safes'>

export const safeRecords = defineRecords({
  table: 'sharewick_safes',
  key: 'sharewick-safes',
  scope: 'company_id',
  order: [['created_at', 'desc']],
  messages: {
    added: 'Instrument added',
    removed: 'Instrument deleted',
    archived: 'Instrument archived',
    restored: 'Instrument restored',
  },
  alsoChanges: ['sharewick_audit_log'],
})

const writes = {
  addSAFE: safeRecords.add,
  updateSAFE: safeRecords.update,
  deleteSAFE: safeRecords.remove,
  archiveSAFE: safeRecords.archive,
  restoreSAFE: safeRecords.restore,
}

export function useSafes(companyId: string | null | undefined) {
  const { rows, isLoading, query } = safeRecords.useList(companyId)
  const { currency } = useEquitySettings(companyId).settings
  const allSafes = useMemo(() => inOwnCurrency(rows, currency), [rows, currency])
  const safes = useMemo(() => allSafes.filter((safe) => !safe.archived_at), [allSafes])
  const { data, error, refetch } = query
  const own: QueryState<SafeInstrument[]> = { data: data && allSafes, error, refetch }
  return { safes, allSafes, isLoading, query: own, ...writes }
}
