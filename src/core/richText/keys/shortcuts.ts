import { isObject, readText } from '#lib/read.ts'

/** A key with what is held down for it. */
export interface ShortcutConfig {
  /** As key events name it, letters in lower case. */
  key: string
  modifiers: {
    /** Command on a Mac, Ctrl elsewhere. */
    mod: boolean
    shift: boolean
    alt: boolean
  }
}

/** What someone changed, by the ids of the actions. */
export type ShortcutMap = Readonly<Record<string, ShortcutConfig>>

const arrows: Record<string, string> = {
  '↑': 'ArrowUp',
  '↓': 'ArrowDown',
  '←': 'ArrowLeft',
  '→': 'ArrowRight',
}
const signs = Object.fromEntries(Object.entries(arrows).map(([sign, key]) => [key, sign]))

/** "⌘⇧B" as a binding. */
export function readKeys(keys: string): ShortcutConfig {
  const key = keys.replace(/[⌘⇧⌥]/g, '')
  return {
    key: arrows[key] ?? key.toLowerCase(),
    modifiers: {
      mod: keys.includes('⌘'),
      shift: keys.includes('⇧'),
      alt: keys.includes('⌥'),
    },
  }
}

/** A binding with the macOS glyphs, as labels take it. */
export const writeKeys = ({ key, modifiers: { mod, shift, alt } }: ShortcutConfig): string =>
  `${mod ? '⌘' : ''}${alt ? '⌥' : ''}${shift ? '⇧' : ''}${signs[key] ?? (key.length === 1 ? key.toUpperCase() : key)}`

/**
 * The key without what Shift, Alt or another alphabet make of it, so that ⇧8 is not "*" and a Greek
 * keyboard has a B.
 */
function plainKey({ key, code }: KeyboardEvent): string {
  if (/^[a-z0-9]$/i.test(key) || key.length > 1) return key.length > 1 ? key : key.toLowerCase()
  return /^(?:Key|Digit)(.)$/.exec(code)?.[1]?.toLowerCase() ?? key
}

const isModifier = ({ key }: KeyboardEvent) =>
  /^(?:Control|Shift|Alt|AltGraph|Meta|OS|CapsLock|Dead|Process|Unidentified)$/.test(key)

/** What is pressed, as a binding; nothing while only Ctrl and the like are down. */
export function pressedKeys(event: KeyboardEvent, isMac: boolean): ShortcutConfig | undefined {
  const mod = isMac ? event.metaKey : event.ctrlKey
  const other = isMac ? event.ctrlKey : event.metaKey
  // AltGr types letters, and reports itself as Ctrl with Alt.
  if (other || isModifier(event) || event.getModifierState('AltGraph')) return undefined
  return {
    key: plainKey(event),
    modifiers: { mod, shift: event.shiftKey, alt: event.altKey },
  }
}

export const isSameKeys = (a: ShortcutConfig, b: ShortcutConfig): boolean =>
  a.key.toLowerCase() === b.key.toLowerCase() &&
  a.modifiers.mod === b.modifiers.mod &&
  a.modifiers.shift === b.modifiers.shift &&
  a.modifiers.alt === b.modifiers.alt

/** Just what is stored of a binding, whatever else came with it. */
function readConfig(value: unknown): ShortcutConfig | undefined {
  if (!isObject(value)) return undefined
  const key = readText(value.key, '')
  const held = isObject(value.modifiers) ? value.modifiers : {}
  const modifiers = {
    mod: held.mod === true,
    shift: held.shift === true,
    alt: held.alt === true,
  }
  return key ? { key, modifiers } : undefined
}

export const readShortcuts = (value: unknown): ShortcutMap =>
  Object.fromEntries(
    Object.entries(isObject(value) ? value : {}).flatMap(([id, stored]) => {
      const config = readConfig(stored)
      return config ? [[id, config]] : []
    }),
  )

/** Keys without which nobody can write, copy or find their way. */
const kept = ['⌘C', '⌘V', '⌘X', '⌘A', '⌘⇧V', '⌘S'].map(readKeys)

/** Why keys can't be bound to anything. */
export function findKeyProblem(keys: ShortcutConfig): string | undefined {
  const { key, modifiers } = keys
  const isLetter = key.length === 1
  if (!modifiers.mod && !/^F\d+$/.test(key) && (isLetter || !modifiers.alt)) {
    return isLetter ? 'This types a letter. Hold ⌘ or Ctrl with it.' : 'Hold another key with it.'
  }
  return kept.some((each) => isSameKeys(each, keys)) ? 'These keys are always the same.' : undefined
}
