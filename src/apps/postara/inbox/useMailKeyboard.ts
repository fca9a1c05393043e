import { useEffect, useRef } from 'react'
import { isEditable } from '#core/ui/keyboardScope.ts'
import { type FolderKey, folderJumps } from './folders.ts'

/** The second key of "g i" comes within this time. */
const chordWindow = 1000

export interface MailKeys {
  /** Also before the page has followed: whoever types "j e" means the next one. */
  selectedId: () => string | undefined
  threadIds: readonly string[]
  composeOpen: boolean
  select: (id: string | undefined) => void
  jumpTo: (folder: FolderKey) => void
  /** By key; each is about the selected thread but for "c" and "z". */
  does: Readonly<Partial<Record<string, () => void>>>
}

/** What needs no selected thread. */
const always = new Set(['c', 'z', '/'])

/**
 * The inbox by single keys. Those with Ctrl, Command or Alt stay the system's, and so do the ones pressed in a field, a
 * menu or on a button.
 */
export function useMailKeyboard(keys: MailKeys): void {
  const latest = useRef(keys)
  useEffect(() => {
    latest.current = keys
  })
  useEffect(() => {
    let chordAt = Number.NEGATIVE_INFINITY
    const press = (event: KeyboardEvent) => {
      const { threadIds, composeOpen, select, jumpTo, does } = latest.current
      const selectedId = latest.current.selectedId()
      const { target, key } = event
      if (event.ctrlKey || event.metaKey || event.altKey || event.defaultPrevented) return
      if (composeOpen || isEditable(target)) return
      if (
        target instanceof Element &&
        target.closest('[role="menu"], [role="dialog"], [role="listbox"]')
      )
        return
      const isControl =
        target instanceof Element &&
        target.closest('button, a, summary') &&
        !target.closest('[data-thread-id]')
      if (isControl && /^(Enter| |Arrow)/.test(key)) return
      const handled = (run: (() => void) | undefined) => {
        if (!run) return
        event.preventDefault()
        run()
      }
      const isChord = Date.now() - chordAt < chordWindow
      chordAt = Number.NEGATIVE_INFINITY
      const folder = isChord ? folderJumps[key.toLowerCase()] : undefined
      if (folder) return handled(() => jumpTo(folder))
      if (key === 'g') {
        chordAt = Date.now()
        return
      }
      const at = selectedId ? threadIds.indexOf(selectedId) : -1
      const step = (by: number) => {
        const next = at < 0 ? (by > 0 ? threadIds[0] : undefined) : threadIds[at + by]
        if (!next) return
        select(next)
        document.querySelector<HTMLElement>(`[data-thread-id="${next}"]`)?.focus()
      }
      if (['j', 'ArrowDown', ']'].includes(key)) return handled(() => step(1))
      if (['k', 'ArrowUp', '['].includes(key)) return handled(() => step(-1))
      if (key === 'Escape' && selectedId) return handled(() => select(undefined))
      if (key === '/')
        return handled(() => document.querySelector<HTMLElement>('[data-postara-search]')?.focus())
      if (selectedId || always.has(key)) handled(does[key])
    }
    window.addEventListener('keydown', press)
    return () => window.removeEventListener('keydown', press)
  }, [])
}
