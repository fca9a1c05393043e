import { isMacPlatform } from '#core/ui/platform.ts'

const keys =
  /^([A-Z0-9]|Enter|Space|Backspace|Delete|Escape|Arrow(Up|Down|Left|Right)|Tab|Home|End|PageUp|PageDown)$/

type Pressed = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>

/** A key combination as it is stored, such as "mod+shift+h"; nothing for one that can't be a shortcut. */
export function shortcutFromKeyEvent(event: Pressed): string | undefined {
  const modifiers = [
    (event.ctrlKey || event.metaKey) && 'mod',
    event.shiftKey && 'shift',
    event.altKey && 'alt',
  ].filter((modifier) => modifier !== false)
  const key =
    event.key === ' ' ? 'Space' : event.key.length === 1 ? event.key.toUpperCase() : event.key
  if (modifiers.length === 0 || !keys.test(key)) return undefined
  return [...modifiers, key.toLowerCase()].join('+')
}

/** A stored combination as people read it: "Ctrl + Shift + H". */
export function formatBlockShortcut(shortcut: string): string {
  const isMac = isMacPlatform()
  const names: Record<string, string> = {
    mod: isMac ? '⌘' : 'Ctrl',
    ctrl: isMac ? '⌘' : 'Ctrl',
    shift: isMac ? '⇧' : 'Shift',
    alt: isMac ? '⌥' : 'Alt',
    meta: isMac ? '⌘' : 'Win',
  }
  return shortcut
    .split('+')
    .map((part) => names[part.toLowerCase()] ?? part.charAt(0).toUpperCase() + part.slice(1))
    .join(' + ')
}
