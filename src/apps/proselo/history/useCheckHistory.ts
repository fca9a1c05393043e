import { deviceRecord, useDeviceRecord } from '#core/data/deviceRecord.ts'
import { ownKey } from '#core/session/userOnDevice.ts'
import { isObject, readList } from '#lib/read.ts'
import type { CheckAnalysis } from '#lib/writing/analysis.ts'

export interface CheckHistoryEntry {
  id: string
  text: string
  analysis: CheckAnalysis
  /** A language's code, "auto" included. */
  language: string
  model: string
  timestamp: number
  isFavorite: boolean
}

const key = () => ownKey('proselo-history')
/** How many checks are kept beside the favorites. */
const cap = 50

const record = deviceRecord<readonly CheckHistoryEntry[]>({
  key,
  read: (stored) =>
    readList(stored).filter(
      (entry): entry is CheckHistoryEntry =>
        isObject(entry) &&
        typeof entry.text === 'string' &&
        isObject(entry.analysis) &&
        Array.isArray(entry.analysis.issues),
    ),
  onLoadFailure(error, stored) {
    console.error('Failed to load Proselo history:', error)
    // The next check writes over it, and somebody may still be able to mend it.
    if (stored) localStorage.setItem(`${key()}-unreadable`, stored)
  },
  onSaveFailure: (error) => console.error('Failed to save Proselo history:', error),
})

/** The newest entries, and favorites however old. */
function withinCap(entries: readonly CheckHistoryEntry[]): CheckHistoryEntry[] {
  let others = 0
  return entries.filter(({ isFavorite }) => isFavorite || ++others <= cap)
}

function addEntry(
  text: string,
  analysis: CheckAnalysis,
  language: string,
  model: string,
): CheckHistoryEntry {
  const timestamp = Date.now()
  const id = `${timestamp}-${Math.random().toString(36).slice(2, 11)}`
  const entry = { id, text, analysis, language, model, timestamp, isFavorite: false }
  record.set(withinCap([entry, ...record.get()]))
  return entry
}

const toggleFavorite = (id: string) =>
  record.set(
    record
      .get()
      .map((entry) => (entry.id === id ? { ...entry, isFavorite: !entry.isFavorite } : entry)),
  )
const removeEntry = (id: string) => record.set(record.get().filter((entry) => entry.id !== id))
const clearHistory = () => record.set([])
const getFavorites = () => record.get().filter(({ isFavorite }) => isFavorite)

/** Every text that this person checked on this device, the newest first. */
export function useCheckHistory() {
  const history = useDeviceRecord(record)
  return { history, addEntry, toggleFavorite, removeEntry, clearHistory, getFavorites }
}
