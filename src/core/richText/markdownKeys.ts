import { Extension, InputRule } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { safeLink } from '#lib/richText/safeLink.ts'

/** What people who know Markdown type, beyond what each node and mark reads by itself. */
export const MarkdownKeys = Extension.create({
  name: 'markdownKeys',
  addInputRules() {
    const { taskList, taskItem } = this.editor.schema.nodes
    const { link } = this.editor.schema.marks
    return [
      ...(taskList && taskItem
        ? [
            // "- [ ] ", where the dash has already made a bulleted list.
            new InputRule({
              find: /^(?:[-*+] )?\[([ xX]?)\] $/,
              handler({ state, range, match }) {
                const { tr } = state
                const attrs = { checked: /x/i.test(match[1] ?? '') }
                const $from = state.doc.resolve(range.from)
                const depth = $from.depth - 1
                const item = $from.node(depth)
                if (depth < 1 || $from.index(depth) !== 0) return null
                if (item.type === taskItem) {
                  tr.delete(range.from, range.to)
                  tr.setNodeMarkup($from.before(depth), undefined, attrs)
                  return
                }
                if (item.type.name !== 'listItem') return null
                tr.delete(range.from, range.to)
                const $line = tr.doc.resolve(range.from)
                const list = $line.node(depth - 1)
                const index = $line.index(depth - 1)
                const from = $line.before(depth - 1)
                const items = list.children
                const before = items.slice(0, index)
                const after = items.slice(index + 1)
                const toDo = taskItem.create(attrs, $line.node(depth).content)
                const above = before.length > 0 ? [list.type.create(list.attrs, before)] : []
                const below = after.length > 0 ? [list.type.create(list.attrs, after)] : []
                tr.replaceWith(from, $line.after(depth - 1), [
                  ...above,
                  taskList.create(null, toDo),
                  ...below,
                ])
                const start = from + (above[0]?.nodeSize ?? 0) + 3
                tr.setSelection(TextSelection.create(tr.doc, start))
              },
            }),
          ]
        : []),
      ...(link
        ? [
            new InputRule({
              find: /(?<!!)\[([^[\]]+)\]\(((?:https?:\/\/|mailto:|www\.)[^\s()]+)\)$/,
              handler({ state, range, match }) {
                const href = safeLink(match[2])
                if (!href) return null
                const words = state.schema.text(match[1]!, [link.create({ href })])
                state.tr.replaceWith(range.from, range.to, words).removeStoredMark(link)
              },
            }),
          ]
        : []),
    ]
  },
  addKeyboardShortcuts: () => ({
    /** At the beginning of a heading its look goes first, as that of a list does. */
    Backspace: ({ editor }) => {
      const { $from, empty } = editor.state.selection
      if (!empty || $from.parentOffset > 0 || $from.parent.type.name !== 'heading') return false
      return editor.commands.first(({ commands }) => [
        () => commands.undoInputRule(),
        () => commands.setParagraph(),
      ])
    },
  }),
})
