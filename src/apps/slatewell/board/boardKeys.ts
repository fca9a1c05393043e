/*
 * Lists keys with labels for display and handles no key itself. A pair added here only shows up in
 * the list; what the key does has to be bound elsewhere.
 */
import type { AppKey } from '#core/frame/KeyList.tsx'

const keys: readonly (readonly [label: string, keys: string])[] = [
  ['Undo', '⌘Z'],
  ['Redo', '⌘⇧Z'],
  ['Select everything', '⌘A'],
  ['Write in the element', '↵'],
  ['Move by 1, with Shift by 10', '← ↑ ↓ →'],
  ['From one element to the next', '⇥'],
  ['Change the shapes that were clicked', '⇥'],
  ['Draw an arrow that holds nothing', '⌘'],
  ['Copy the style', '⌥C'],
  ['Paste the style', '⌥V'],
  ['Take a style from the board', '⇧I'],
  ['Keep the tool in hand', '⇧Q'],
  ['Delete', '⌫'],
  ['Show everything', '⇧1'],
  ['Move the view, with the pointer', 'Space'],
]

/** What the keyboard does on a board beside its commands, for the list that "?" shows. */
export const boardKeys: readonly AppKey[] = keys.map(([label, each]) => ({
  label,
  keys: each,
  isHere: true,
}))
