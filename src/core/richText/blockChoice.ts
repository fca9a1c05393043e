import { type Editor, Extension } from '@tiptap/core'
import { getBlockItems } from '#core/blockLibrary/blockConfig.ts'
import { shortcutFromKeyEvent } from '#core/blockLibrary/blockShortcuts.ts'
import { blockConfig, countBlockUse } from '#core/blockLibrary/useBlockConfig.ts'
import type { TextAction } from './kit.ts'

declare module '@tiptap/core' {
  interface Storage {
    blockChoice: { isOn: boolean }
  }
}

/** Whether the writer's block library decides on what an editor offers. */
export const BlockChoice = Extension.create<{ isOn: boolean }, { isOn: boolean }>({
  name: 'blockChoice',
  addOptions: () => ({ isOn: false }),
  addStorage() {
    return { isOn: this.options.isOn }
  },
})

const blockOf = ({ block, makes }: TextAction) => block ?? makes ?? ''
const settingOf = (action: TextAction, { storage }: Editor) =>
  storage.blockChoice?.isOn ? blockConfig.get().blocks[blockOf(action)] : undefined

/** False for a block that the writer has switched off. What the library doesn't know is always there. */
export const isChosen = (action: TextAction, editor: Editor): boolean =>
  settingOf(action, editor)?.enabled !== false

/** Blocks in the order of the library, the favorites first, each found by the writer's own words, too. */
export function inLibraryOrder(items: readonly TextAction[], editor: Editor): TextAction[] {
  if (!editor.storage.blockChoice?.isOn) return [...items]
  const config = blockConfig.get()
  const places = new Map(getBlockItems(config).map(({ id }, place) => [id, place]))
  const placeOf = (item: TextAction) => places.get(blockOf(item)) ?? places.size
  return [...items]
    .sort((a, b) => placeOf(a) - placeOf(b))
    .map((item) => {
      const own = config.blocks[blockOf(item)]?.options.words
      return own ? { ...item, words: `${item.words ?? ''} ${own}` } : item
    })
}

export function countUse(action: TextAction, { storage }: Editor): void {
  if (storage.blockChoice?.isOn) countBlockUse(blockOf(action))
}

const glyphs: Record<string, string> = { mod: '⌘', shift: '⇧', alt: '⌥' }

/** The writer's own shortcut for a block, with the macOS glyphs. */
export const ownKeysOf = (action: TextAction, editor: Editor): string | undefined =>
  settingOf(action, editor)
    ?.customShortcut?.split('+')
    .map((part) => glyphs[part] ?? part.charAt(0).toUpperCase() + part.slice(1))
    .join('')

/** What the pressed keys put into the text. Shift with a letter is also writing: that needs the menu. */
export function itemForKeys(
  event: KeyboardEvent,
  items: readonly TextAction[],
  editor: Editor,
  isMenuOpen: boolean,
): TextAction | undefined {
  const pressed = shortcutFromKeyEvent(event)
  if (!pressed || (!isMenuOpen && !/mod|alt/.test(pressed))) return undefined
  return items.find((item) => settingOf(item, editor)?.customShortcut === pressed)
}
