import type { Node } from '@tiptap/pm/model'
import { Plugin, type PluginKey } from '@tiptap/pm/state'
import { type Decoration, DecorationSet } from '@tiptap/pm/view'

/** How many blocks two documents share from their beginning on, and then from their end. */
function sharedEnds(a: Node, b: Node): [atStart: number, atEnd: number] {
  const most = Math.min(a.childCount, b.childCount)
  let start = 0
  while (start < most && a.child(start) === b.child(start)) start++
  let end = 0
  while (
    end < most - start &&
    a.child(a.childCount - 1 - end) === b.child(b.childCount - 1 - end)
  ) {
    end++
  }
  return [start, end]
}

/**
 * Marks that follow from what a block holds, such as its colours. At each key only the blocks that
 * changed are looked at. A transaction that carries the key has all of them looked at again.
 */
export function blockMarks(
  key: PluginKey<DecorationSet>,
  marksOf: (block: Node, position: number, doc: Node) => Decoration[],
  /** Whether a change concerns the marks of all blocks. */
  isForAll: (before: Node, after: Node) => boolean = () => false,
): Plugin<DecorationSet> {
  const all = (doc: Node) => {
    const marks: Decoration[] = []
    doc.forEach((block, position) => {
      marks.push(...marksOf(block, position, doc))
    })
    return DecorationSet.create(doc, marks)
  }
  return new Plugin<DecorationSet>({
    key,
    state: {
      init: (_, { doc }) => all(doc),
      apply(transaction, before) {
        const { doc, before: old } = transaction
        if (transaction.getMeta(key)) return all(doc)
        if (!transaction.docChanged) return before
        if (isForAll(old, doc)) return all(doc)
        const [atStart, atEnd] = sharedEnds(old, doc)
        let position = 0
        const marks: Decoration[] = []
        let from = 0
        doc.forEach((block, offset, index) => {
          if (index === atStart) from = offset
          if (index < atStart || index >= doc.childCount - atEnd) return
          marks.push(...marksOf(block, offset, doc))
          position = offset + block.nodeSize
        })
        const kept = before.map(transaction.mapping, doc)
        const to = Math.max(from, position)
        // Marks of the blocks beside these only touch their edges.
        const gone = kept.find(from, to).filter((mark) => mark.from < to && mark.to > from)
        return kept.remove(gone).add(doc, marks)
      },
    },
    props: { decorations: (state) => key.getState(state) },
  })
}
