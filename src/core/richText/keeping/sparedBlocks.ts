import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Node, Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { type Mappable, ReplaceStep } from '@tiptap/pm/transform'

/** A block that was deleted here and is there all the same, since somebody else was writing in it. */
export interface SparedBlock {
  /** As it was when it was deleted, which is how Undo brings it back. */
  deleted: Node
  at: number
}

/** The blocks of a slice that holds whole ones, each with its place in it. */
export function wholeBlocks({ content, openStart, openEnd }: Slice, from: number): SparedBlock[] {
  const blocks: SparedBlock[] = []
  if (openStart || openEnd || !content.firstChild?.isBlock) return blocks
  content.forEach((deleted, offset) => void blocks.push({ deleted, at: from + offset }))
  return blocks
}

export const mapBlocks = (blocks: readonly SparedBlock[], mapping: Mappable) =>
  blocks.flatMap(({ deleted, at }) => {
    const { pos, deletedAfter } = mapping.mapResult(at, 1)
    return deletedAfter ? [] : [{ deleted, at: pos }]
  })

const key = new PluginKey<readonly SparedBlock[]>('sparedBlocks')
export const endSparing = key
const most = 200

export const tellSpared = (change: Transaction, blocks: readonly SparedBlock[]) =>
  change.setMeta(key, blocks)

interface Doubled {
  /** Where Undo has put the block, and where it stands as others left it. */
  copy: SparedBlock
  at: number
  /** Undo brought more than such blocks back: their neighbours, which are to stand around them. */
  isAmongOthers: boolean
}

/** The blocks that Undo brought back though they are there already, next to their place. */
function doubledBy({ steps, mapping, doc }: Transaction, before: readonly SparedBlock[]) {
  let spared = [...before]
  return steps.flatMap((step, i): Doubled[] => {
    spared = mapBlocks(spared, step.getMap())
    if (!(step instanceof ReplaceStep)) return []
    const since = mapping.slice(i + 1)
    const there = mapBlocks(spared, since)
    const brought = mapBlocks(wholeBlocks(step.slice, step.from), since)
    const doubled = brought.flatMap((copy) => {
      const place = doc.resolve(copy.at)
      const other = there.find(({ deleted, at }) => {
        const near = doc.resolve(at)
        const distance = Math.abs(near.index() - place.index())
        return (
          near.parent === place.parent && distance <= brought.length && deleted.eq(copy.deleted)
        )
      })
      return other ? [{ copy, at: other.at }] : []
    })
    const isAmongOthers = doubled.length < brought.length
    return doubled.map((each) => ({ ...each, isAmongOthers }))
  })
}

/** Has Undo leave alone what is there again already. */
export const spareBlocks = () =>
  new Plugin<readonly SparedBlock[]>({
    key,
    state: {
      init: () => [],
      apply: (change, spared) => {
        const added = (change.getMeta(key) as readonly SparedBlock[] | undefined) ?? []
        return [...mapBlocks(spared, change.mapping), ...added].slice(-most)
      },
    },
    appendTransaction: (changes, before, { tr }) => {
      const undone = changes.find(isHistoryTransaction)
      const doubled = undone ? doubledBy(undone, key.getState(before) ?? []) : []
      for (const { copy, at, isAmongOthers } of doubled) {
        const from = tr.mapping.map(copy.at)
        const other = tr.mapping.map(at)
        const there = tr.doc.nodeAt(other)
        tr.delete(from, from + copy.deleted.nodeSize)
        if (!isAmongOthers || !there) continue
        const now = tr.mapping.map(at)
        tr.delete(now, now + there.nodeSize).insert(tr.mapping.map(copy.at), there)
      }
      return doubled.length > 0 ? tr : null
    },
  })
