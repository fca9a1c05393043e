import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { preferencesOf, setPreference } from '#core/session/preferences.ts'
import { isMacPlatform } from '#core/ui/platform.ts'
import { toast } from '#core/ui/toast.tsx'
import type { Json } from '#lib/database.generated.ts'
import { editorActions } from './editorActions.ts'
import {
  isSameKeys,
  pressedKeys,
  readShortcuts,
  type ShortcutConfig,
  type ShortcutMap,
} from './shortcuts.ts'

const storedKey = 'editor-shortcuts'

function readLocal(): ShortcutMap {
  try {
    return readShortcuts(JSON.parse(localStorage.getItem(storedKey) ?? 'null'))
  } catch (error) {
    console.error('Error loading shortcuts from localStorage:', error)
    return {}
  }
}

async function readOwn(userId: string): Promise<ShortcutMap> {
  try {
    const { keyboardShortcuts } = await queryClient.fetchQuery(preferencesOf(userId))
    return readShortcuts(keyboardShortcuts)
  } catch (error) {
    console.error('Error fetching shortcuts:', error)
    throw error
  }
}

/** Each person has their own, so nobody goes on with the keys of whoever was here before. */
export const shortcutsOf = (userId: string | undefined) =>
  tableQuery({
    key: ['editor-shortcuts', userId ?? null],
    tables: ['user_preferences'],
    read: async () => (userId ? readOwn(userId) : readLocal()),
  })

/** One change after the other: each begins from what the one before has left. */
let queue: Promise<unknown> = Promise.resolve()

async function change(
  userId: string | undefined,
  next: (before: ShortcutMap) => ShortcutMap,
  done: string,
): Promise<void> {
  const query = shortcutsOf(userId)
  const show = (map: ShortcutMap) => queryClient.setQueryData(query.queryKey, map)
  let before: ShortcutMap | undefined
  try {
    // Without knowing what is stored, a change would take the rest away.
    before = queryClient.getQueryData(query.queryKey) ?? (await queryClient.fetchQuery(query))
    const map = readShortcuts(next(before))
    show(map)
    if (userId) await setPreference(userId, 'keyboardShortcuts', map as unknown as Json)
    else localStorage.setItem(storedKey, JSON.stringify(map))
    toast.success(done)
  } catch (error) {
    if (before) show(before)
    console.error('Error saving shortcuts:', error)
    toast.error('Failed to save shortcut')
  }
}

/** The keys of the text editor, as the person who is signed in has set them. */
export function useEditorShortcuts() {
  const { user } = useAuth()
  const userId = user?.id
  const { data: custom, isLoading } = useQuery(shortcutsOf(userId))
  const [running, setRunning] = useState(0)

  return useMemo(() => {
    const map = custom ?? {}
    const allShortcuts = Object.fromEntries(
      editorActions.map(({ id, defaultConfig }) => [id, map[id] ?? defaultConfig]),
    )
    const save = (next: (before: ShortcutMap) => ShortcutMap, done: string) => {
      setRunning((count) => count + 1)
      const work = queue.then(() => change(userId, next, done))
      queue = work
      return work.finally(() => setRunning((count) => count - 1))
    }
    return {
      custom: map,
      allShortcuts,
      getShortcut: (id: string): ShortcutConfig | undefined => allShortcuts[id],
      matchesShortcut: (event: KeyboardEvent, id: string): boolean => {
        const pressed = pressedKeys(event, isMacPlatform())
        const wanted = allShortcuts[id]
        return pressed !== undefined && wanted !== undefined && isSameKeys(wanted, pressed)
      },
      isCustomized: (id: string): boolean => id in map,
      updateShortcut: (id: string, binding: ShortcutConfig) =>
        save((before) => ({ ...before, [id]: binding }), 'Shortcut updated'),
      resetShortcut: (id: string) =>
        save(({ [id]: _, ...others }) => others, 'Shortcut reset to default'),
      resetAllShortcuts: () => save(() => ({}), 'All shortcuts reset to defaults'),
      isLoading,
      isSaving: running > 0,
    }
  }, [custom, isLoading, running, userId])
}
