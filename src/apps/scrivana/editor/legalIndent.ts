import { Extension } from '@tiptap/core'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { indentStep } from '#lib/papers/paper.ts'

interface LegalIndentOptions {
  /** The names of the nodes that can be moved in. */
  types: string[]
  /** The level that `outdent` reaches. */
  minLevel: number
  /** The level that `indent` reaches. */
  maxLevel: number
}

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    legalIndent: {
      /** Moves the chosen blocks in by one level; false where none of them can. */
      indent: () => ReturnType
      outdent: () => ReturnType
    }
  }
}

/** Lets blocks stand further in, as the paragraphs of a brief do. */
export const LegalIndentExtension = Extension.create<LegalIndentOptions>({
  name: 'legalIndent',

  addOptions: () => ({ types: ['paragraph', 'heading'], minLevel: 0, maxLevel: 8 }),

  addGlobalAttributes() {
    return [
      {
        types: this.options.types,
        attributes: {
          indent: {
            default: null,
            parseHTML: (element) => Number(element.dataset.indent) || null,
            renderHTML: ({ indent }) =>
              indent
                ? {
                    'data-indent': indent,
                    style: `margin-inline-start:${Number(indent) * indentStep}mm`,
                  }
                : {},
          },
        },
      },
    ]
  },

  addCommands() {
    const { types, minLevel, maxLevel } = this.options
    const move =
      (step: 1 | -1) =>
      ({ state, tr, dispatch }: Moved): boolean => {
        const { from, to } = state.selection
        let hasMoved = false
        tr.doc.nodesBetween(from, to, (node, position) => {
          if (!types.includes(node.type.name)) return
          const level = Number(node.attrs.indent) || 0
          if (step > 0 ? level >= maxLevel : level <= minLevel) return
          hasMoved = true
          if (dispatch) tr.setNodeAttribute(position, 'indent', level + step)
        })
        return hasMoved
      }
    return { indent: () => move(1), outdent: () => move(-1) }
  },

  addKeyboardShortcuts() {
    return {
      'Mod-]': () => this.editor.commands.indent(),
      'Mod-[': () => this.editor.commands.outdent(),
    }
  },
})

interface Moved {
  state: EditorState
  tr: Transaction
  dispatch?: unknown
}
