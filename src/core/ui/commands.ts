import { useEffect, useLayoutEffect, useRef, useSyncExternalStore } from 'react'
import type { Icon } from './icon.ts'
import { isEditable, isOverlayOpen } from './keyboardScope.ts'
import { isMacPlatform } from './platform.ts'
import { isWork } from './useBusy.ts'

/** Something that the user can do, described once for buttons, menus, shortcuts and the palette. */
export interface Command {
  /** Unique on the page, as in "shareholder.add". While it runs, it is locked wherever it is shown. */
  id: string
  label: string
  icon?: Icon
  /** With the macOS glyphs, as in "⌘⇧G", or a bare key, as in "n". */
  shortcut?: string
  /** False: buttons and menus show it disabled, the palette leaves it out. */
  available?: boolean
  destructive?: boolean
  /** Its heading in the palette. */
  group?: string
  /** Another name by which the palette finds it. */
  alias?: string
  run: () => unknown
}

const running = new Set<string>()
const listeners = new Set<() => void>()

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export function useIsRunning(id: string): boolean {
  return useSyncExternalStore(subscribe, () => running.has(id))
}

/** Runs a command unless it is running already. A failure is the command's own to tell. */
export async function runCommand({ id, available = true, run }: Command): Promise<void> {
  if (!available || running.has(id)) return
  const mark = (busy: boolean) => {
    if (busy) running.add(id)
    else running.delete(id)
    for (const listener of listeners) listener()
  }
  try {
    const result = run()
    if (!isWork(result)) return
    mark(true)
    await result
  } catch (error) {
    console.error(error)
  } finally {
    mark(false)
  }
}

/** What each mounted screen offers at the moment, the latest last. */
const offers: (() => readonly Command[])[] = []

/** The commands of all mounted screens; of two with one id, the later screen's. */
export function offeredCommands(): Command[] {
  const byId = new Map(offers.flatMap((offer) => offer().map((command) => [command.id, command])))
  return [...byId.values()].filter(({ available = true }) => available)
}

/** Offers a screen's commands to the palette and the keyboard for as long as it is mounted. */
export function useCommands(commands: readonly Command[]): void {
  const latest = useRef(commands)
  useLayoutEffect(() => {
    latest.current = commands
  })
  useEffect(() => {
    const offer = () => latest.current
    if (offers.push(offer) === 1) window.addEventListener('keydown', followShortcut)
    return () => {
      offers.splice(offers.indexOf(offer), 1)
      if (offers.length === 0) window.removeEventListener('keydown', followShortcut)
    }
  }, [])
}

export function matchesShortcut(event: KeyboardEvent, shortcut: string): boolean {
  const key = shortcut.replace(/[⌘⇧⌥⌃]\+?/g, '').toLowerCase()
  const mac = isMacPlatform()
  const control = shortcut.includes('⌃') || (!mac && shortcut.includes('⌘'))
  const isSign = !/[⌘⌥⌃]/.test(shortcut) && !/^[a-z]$/.test(key)
  return (
    event.ctrlKey === control &&
    event.metaKey === (mac && shortcut.includes('⌘')) &&
    event.altKey === shortcut.includes('⌥') &&
    // Keys such as "?" need Shift on some keyboards and not on others.
    (isSign || event.shiftKey === shortcut.includes('⇧')) &&
    // With Alt held, macOS reports the special letter that the key would type.
    (event.key.toLowerCase() === key || (event.altKey && event.code === `Key${key.toUpperCase()}`))
  )
}

function followShortcut(event: KeyboardEvent) {
  if (event.defaultPrevented || event.repeat || isOverlayOpen()) return
  const modified = event.ctrlKey || event.metaKey || event.altKey
  if (!modified && isEditable(event.target)) return
  const command = offeredCommands().findLast(
    ({ shortcut }) => shortcut && matchesShortcut(event, shortcut),
  )
  if (!command) return
  event.preventDefault()
  void runCommand(command)
}
