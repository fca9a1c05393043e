import { useStoredValue } from '#core/frame/useStoredValue.ts'
import type { VerificationLogEntry } from '#lib/banking/alerts/alertsCsv.ts'
import { isObject, readList } from '#lib/read.ts'

const mostEntries = 200

const isEntry = (entry: unknown): entry is VerificationLogEntry =>
  isObject(entry) && typeof entry.id === 'string' && typeof entry.outcome === 'string'

/** The files that were verified on this device, the latest first. */
export function useVerificationLog(companyId: string) {
  const [entries, store] = useStoredValue(`fiscora-alerts-csv-log:${companyId}`, (stored) =>
    readList(stored).filter(isEntry),
  )
  const add = (entry: Omit<VerificationLogEntry, 'id' | 'verifiedAt'>) =>
    store(
      [
        { ...entry, id: crypto.randomUUID(), verifiedAt: new Date().toISOString() },
        ...entries,
      ].slice(0, mostEntries),
    )
  return { entries, add }
}
