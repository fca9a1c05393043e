import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { refreshTables } from '#core/data/queries.ts'
import { readStored } from '#core/frame/useStoredValue.ts'

type Lines = Record<string, string | null>

/** Lines that are typed and not stored yet, by their columns. */
export interface TypedLines {
  values: Lines
  /** What may be stored there: what was read or stored last, and what was on its way. */
  before: Lines[]
}

/**
 * Keeps titles and other lines that were typed just before a window closed: the last request may not get
 * out any more. They wait on this device, and are stored at the next visit unless others wrote there since.
 */
export function openLineDrafts(table: 'pages' | 'scrivana_documents') {
  const open = new Map<string, () => TypedLines | undefined>()
  const keyOf = (userId: string, id = '') => `${table}-lines/${userId}/${id}`

  window.addEventListener('pagehide', () => {
    for (const [key, unsaved] of open) {
      const lines = unsaved()
      if (lines) localStorage.setItem(key, JSON.stringify(lines))
    }
  })

  async function send(key: string, id: string) {
    const lines = readStored(key) as TypedLines | undefined
    if (!lines) return
    for (const before of lines.before) {
      let change = supabase
        .from(table)
        .update(lines.values as never)
        .eq('id', id)
      for (const [column, value] of Object.entries(before)) {
        change = value === null ? change.is(column, null) : change.eq(column, value)
      }
      if (dataOf(await change.select('id'))?.length) {
        await refreshTables([table])
        break
      }
    }
    localStorage.removeItem(key)
  }

  return {
    /** Asks for what is unsaved when the window closes. */
    watch(userId: string, id: string, unsaved: () => TypedLines | undefined) {
      open.set(keyOf(userId, id), unsaved)
    },
    sendLines(userId: string) {
      const start = keyOf(userId)
      for (const key of Object.keys(localStorage).filter((each) => each.startsWith(start))) {
        send(key, key.slice(start.length)).catch(() => {
          // Tried again at the next visit.
        })
      }
    },
  }
}
