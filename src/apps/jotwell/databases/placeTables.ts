import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { isTyped } from '#core/richText/keeping/typedSteps.ts'
import { readText } from '#lib/read.ts'

/** Where the tables of a text stand, by their ids. */
function tablesIn(parent: Node): Map<string, number[]> {
  const places = new Map<string, number[]>()
  parent.descendants((node, place) => {
    const id = node.type.name === 'inlineDatabase' && readText(node.attrs.databaseId, '')
    if (id) places.set(id, [...(places.get(id) ?? []), place])
  })
  return places
}

const bringsTable = ({ steps }: Transaction) =>
  steps.some((step) => {
    let has = false
    if (step instanceof ReplaceStep) {
      step.slice.content.descendants((node) => {
        has ||= node.type.name === 'inlineDatabase'
      })
    }
    return has
  })

/**
 * A table is more than its block: one that is pasted from another page comes over with its rows, and a
 * second block of the same table gets a copy of its own. Ends with the returned function.
 */
export function placeTables(editor: Editor, pageId: string): () => void {
  async function place(id: string, isSecond: boolean) {
    let shown: string | undefined
    try {
      shown = await write({
        run: () =>
          callDatabase('place_table', {
            p_database_id: id,
            p_page_id: pageId,
            p_is_second: isSecond,
          }),
        changes: ['databases', 'database_properties', 'database_rows'],
        failure: 'The table could not be put here',
      })
    } catch {
      // Said already. Two blocks of one table would overwrite each other's rows.
    }
    if (shown === id || editor.isDestroyed) return
    const { state, view } = editor
    const found = tablesIn(state.doc).get(id)?.at(-1)
    if (found === undefined) return
    const { tr } = state
    if (shown) tr.setNodeAttribute(found, 'databaseId', shown)
    else tr.delete(found, found + 1)
    view.dispatch(tr.setMeta('addToHistory', false))
  }
  const follow = ({ transaction }: { transaction: Transaction }) => {
    if (!isTyped(transaction) || !bringsTable(transaction)) return
    const before = tablesIn(transaction.before)
    for (const [id, places] of tablesIn(transaction.doc)) {
      const had = before.get(id)?.length ?? 0
      if (places.length > had) void place(id, places.length > 1)
    }
  }
  editor.on('transaction', follow)
  return () => {
    editor.off('transaction', follow)
  }
}
