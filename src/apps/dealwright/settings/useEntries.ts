import { useCrm } from '../records/crm.ts'
import { changeEntry, type Entry, type ListKey } from '../records/settings.ts'

/** A list among the settings, changed entry by entry: colleagues may be at work in it, too. */
export function useEntries<Key extends ListKey>(key: Key) {
  const { settings, workspaceId = '' } = useCrm()
  const entries = settings[key] as unknown as readonly Entry<Key>[]
  return {
    entries,
    /** Adds a new entry, or replaces that with which its form was opened. */
    save: (former: Entry<Key> | undefined, next: Entry<Key>) =>
      changeEntry(
        workspaceId,
        key,
        former === undefined ? { next } : { former, next, place: entries.indexOf(former) },
      ),
    remove: (former: Entry<Key>, place = entries.indexOf(former)) =>
      changeEntry(workspaceId, key, { former, place }),
  }
}
