import { useRef } from 'react'
import { BackendError } from '#core/data/errors.ts'
import { readObject } from '#lib/read.ts'
import { useCrm } from '../records/crm.ts'
import { changeEntry, type Entry, type ListKey } from '../records/settings.ts'

const idOf = (entry: unknown) => readObject(entry).id

/** A list among the settings, changed entry by entry: colleagues may be at work in it, too. */
export function useEntries<Key extends ListKey>(key: Key) {
  const { settings, workspaceId = '' } = useCrm()
  const entries = settings[key] as unknown as readonly Entry<Key>[]
  /** The entry of which somebody was told that a colleague wrote in it as well. */
  const told = useRef<unknown>(undefined)

  /** Whoever was told, and saves again, means it: nothing needs to be typed twice. */
  async function put(former: Entry<Key> | undefined, next: Entry<Key>) {
    const id = idOf(next)
    const isMeant = id !== undefined && told.current === id
    const current = isMeant ? entries.find((each) => idOf(each) === id) : former
    try {
      const place = current === undefined ? undefined : entries.indexOf(current)
      await changeEntry(workspaceId, key, { former: current, next, place })
      told.current = undefined
    } catch (error) {
      if (error instanceof BackendError && error.code === 'PT409' && id !== undefined) {
        told.current = id
        error.message =
          'Somebody else changed this meanwhile. Save again to put yours in its place, or cancel to see theirs.'
      }
      throw error
    }
  }

  return {
    entries,
    /** Adds a new entry, or replaces that with which its form was opened. */
    save: (former: Entry<Key> | undefined, next: Entry<Key>) => {
      const saved = put(former, next)
      // Told by a toast, where no form waits for it.
      saved.catch(() => {})
      return saved
    },
    remove: (former: Entry<Key>, place = entries.indexOf(former)) =>
      changeEntry(workspaceId, key, { former, place }),
  }
}
