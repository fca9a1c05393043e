import { type Editor, Extension } from '@tiptap/core'
import { type EditorState, Plugin, PluginKey } from '@tiptap/pm/state'
import { isOffered, picture } from './actions.ts'
import { countUse, inLibraryOrder, itemForKeys } from './blockChoice.ts'
import type { TextAction } from './kit.ts'

export interface SlashMenu {
  /** Where the slash stands, and where what was typed after it ends. */
  from: number
  to: number
  items: TextAction[]
  /** The item that Enter chooses. */
  chosen: number
}

/** What can be named after "@" or "[[". Only the brackets say for sure that a link is wanted. */
export type Mentions = (typed: string, isLink: boolean) => TextAction[]

declare module '@tiptap/core' {
  interface Storage {
    slashMenu: { mentions?: Mentions }
  }
}

const key = new PluginKey<SlashMenu | null>('slashMenu')

/** The sign that asks for a menu, and what was typed after it. */
function askedFor(text: string) {
  const [, command] = /(?:^|\s)(\/(?:[^\s/][^/]{0,30})?)$/.exec(text) ?? []
  if (command) return { sign: '/', typed: command.slice(1) }
  const [, link] = /(\[\[[^\][]{0,60})$/.exec(text) ?? []
  if (link) return { sign: '[[', typed: link.slice(2) }
  const [, name] = /(?:^|\s)(@(?:[^\s@][^@]{0,40})?)$/.exec(text) ?? []
  return name ? { sign: '@', typed: name.slice(1) } : undefined
}

export const slashMenuOf = (state: EditorState): SlashMenu | null => key.getState(state) ?? null
export const slashOptionId = (index: number) => `slash-option-${index}`

/** Items whose label or other words have a word that begins as typed; by label come first. */
function matchActions(items: readonly TextAction[], typed: string): TextAction[] {
  const wanted = typed.trim().toLowerCase()
  const hasWord = (text: string) => ` ${text.toLowerCase()}`.includes(` ${wanted}`)
  const byLabel = items.filter(({ label }) => hasWord(label))
  return [
    ...byLabel,
    ...items.filter((item) => !byLabel.includes(item) && hasWord(item.words ?? '')),
  ]
}

/** Takes what was typed away and does what was chosen. */
export function chooseSlashItem(editor: Editor, index: number): void {
  const menu = slashMenuOf(editor.state)
  const item = menu?.items[index]
  if (menu && item) putIn(editor, item, menu)
}

function putIn(editor: Editor, item: TextAction, menu: SlashMenu | null) {
  if (menu) editor.chain().focus().deleteRange(menu).run()
  item.run(editor)
  countUse(item, editor)
}

/** A slash at the beginning of a word opens the menu, and what follows it narrows the choice. */
export const SlashMenuKeys = Extension.create<
  { items: readonly TextAction[] },
  { mentions?: Mentions }
>({
  name: 'slashMenu',
  // Before Enter and the arrows mean anything else.
  priority: 1000,
  addOptions: () => ({ items: [] }),
  addStorage: () => ({}),
  addProseMirrorPlugins() {
    const { editor } = this
    const { items } = this.options

    const offered = () =>
      items.filter(
        (item) =>
          isOffered(item, editor) &&
          (item !== picture || editor.storage.pictures.add !== undefined),
      )

    const menuAt = (state: EditorState, before: SlashMenu | null): SlashMenu | null => {
      const { $from, empty } = state.selection
      if (!empty || !$from.parent.isTextblock || $from.parent.type.spec.code) return null
      const text = $from.parent.textBetween(0, $from.parentOffset, undefined, '\ufffc')
      const asked = askedFor(text)
      if (!asked) return null
      const { sign, typed } = asked
      const from = $from.pos - typed.length - sign.length
      // Only a sign that was just typed asks for it, not one that the caret passes.
      if (before ? before.from !== from : typed) return null
      const found =
        sign === '/'
          ? matchActions(inLibraryOrder(offered(), editor), typed)
          : (editor.storage.slashMenu.mentions?.(typed.trim(), sign === '[[') ?? [])
      if (found.length === 0) return null
      const isSame = before?.items.length === found.length
      return { from, to: $from.pos, items: found, chosen: isSame ? before.chosen : 0 }
    }

    return [
      new Plugin<SlashMenu | null>({
        key,
        state: {
          init: () => null,
          apply(transaction, before, _, state) {
            const asked = transaction.getMeta(key) as number | 'close' | undefined
            if (asked === 'close') return null
            if (before && typeof asked === 'number') return { ...before, chosen: asked }
            if (transaction.docChanged && !transaction.getMeta('paste'))
              return menuAt(state, before)
            return before && transaction.selectionSet ? menuAt(state, before) : before
          },
        },
        props: {
          attributes: (state): Record<string, string> => {
            const menu = slashMenuOf(state)
            return menu ? { 'aria-activedescendant': slashOptionId(menu.chosen) } : {}
          },
          handleKeyDown(view, event) {
            const menu = slashMenuOf(view.state)
            if (event.isComposing) return false
            const asked = itemForKeys(event, offered(), editor, menu !== null)
            if (asked) {
              putIn(editor, asked, menu)
              return true
            }
            if (!menu) return false
            const ask = (value: number | 'close') => {
              view.dispatch(view.state.tr.setMeta(key, value))
              return true
            }
            const { length } = menu.items
            if (event.key === 'ArrowDown') return ask((menu.chosen + 1) % length)
            if (event.key === 'ArrowUp') return ask((menu.chosen + length - 1) % length)
            if (event.key === 'Escape') return ask('close')
            if (event.key !== 'Enter' && event.key !== 'Tab') return false
            chooseSlashItem(editor, menu.chosen)
            return true
          },
          handleDOMEvents: {
            blur: (view) => {
              if (slashMenuOf(view.state)) view.dispatch(view.state.tr.setMeta(key, 'close'))
            },
          },
        },
      }),
    ]
  },
})
