import type { Editor } from '@tiptap/core'
import { type EditorState, Plugin, PluginKey } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

const key = new PluginKey<DecorationSet>('pageStarts')

/** Before the whole block where a page begins with one, so that its first line isn't parted from it. */
function before({ doc }: EditorState, position: number): number {
  const place = doc.resolve(Math.min(position, doc.content.size))
  let { depth } = place
  if (place.parentOffset > 0) return position
  while (depth > 1 && place.index(depth - 1) === 0) depth -= 1
  return depth > 0 ? place.before(depth) : position
}

function roomFor(page: number) {
  const room = document.createElement('span')
  room.className = 'page-start'
  room.dataset.page = String(page)
  room.contentEditable = 'false'
  return room
}

/** Keeps room in an editor's text where its pages begin. The text itself knows nothing of them. */
export const pageStarts = () =>
  new Plugin<DecorationSet>({
    key,
    state: {
      init: () => DecorationSet.empty,
      apply: (change, held, _old, state) => {
        const starts = change.getMeta(key) as number[] | undefined
        if (!starts) return held.map(change.mapping, change.doc)
        const rooms = starts.map((position, n) =>
          Decoration.widget(before(state, position), () => roomFor(n + 2), {
            side: -1,
            key: `page ${n + 2}`,
            ignoreSelection: true,
          }),
        )
        return DecorationSet.create(change.doc, rooms)
      },
    },
    props: { decorations: (state) => key.getState(state) },
  })

export const endPageStarts = (editor: Editor) => editor.unregisterPlugin(key)

/** Says where pages begin, by positions of the text as `changes` found it. */
export function showPageStarts(editor: Editor, starts: readonly number[], changes: Mapping): void {
  const { state, view } = editor
  const now = starts.map((position) => changes.map(position))
  view.dispatch(state.tr.setMeta(key, now).setMeta('addToHistory', false))
}

/** The page of the text's cursor. */
export function pageOfCursor({ state }: Editor): number {
  const starts = key.getState(state)?.find() ?? []
  return 1 + starts.filter(({ from }) => from <= state.selection.head).length
}

/** Everything that happens to a text from now on. */
export function followChanges(editor: Editor) {
  const changes = new Mapping()
  const follow = ({ transaction }: { transaction: { mapping: Mapping } }) =>
    changes.appendMapping(transaction.mapping)
  editor.on('transaction', follow)
  return { changes, end: () => void editor.off('transaction', follow) }
}
