/*
 * Copies the elements and connectors of one board to another under new ids. It reads both tables,
 * gives the elements pictures of their own, then rewrites every reference from old ids to new ones
 * before storing. The target board must exist already, and its id is written into every row.
 */
import { supabase } from '#core/data/client.ts'
import { readAll } from '#core/data/readAll.ts'
import { leaveOut } from '#core/live/offerUndo.ts'
import { changeKeptList } from '#core/live/useKeptList.ts'
import { holdingCopies } from '../board/heldEnds.ts'
import type { Board } from '../records/boards.ts'
import { type BoardConnector, keptConnectors } from '../records/connectors.ts'
import { type BoardElement, keptElements } from '../records/elements.ts'
import { withOwnPictures } from '../records/pictures.ts'

/**
 * Reads in ranges, which needs a fixed order: without sorting by id, a row could turn up in two
 * ranges or in none.
 */
const rowsOf = <T>(table: 'slatewell_elements' | 'slatewell_connectors', boardId: string) =>
  readAll<T>(
    (from, to) =>
      supabase.from(table).select().eq('board_id', boardId).order('id').range(from, to) as never,
  )

/** Puts what stands on one board onto another, with pictures of its own. */
export async function copyElements(userId: string, from: Board, boardId: string): Promise<void> {
  const [elements, connectors] = await Promise.all([
    rowsOf<BoardElement>('slatewell_elements', from.id),
    rowsOf<BoardConnector>('slatewell_connectors', from.id),
  ])
  const own = await withOwnPictures(elements, boardId, from.workspace_id)
  // Complete before any row is rewritten, so an element can refer to another one wherever that
  // stands in the list.
  const ids = new Map(own.map(({ id }) => [id, crypto.randomUUID()]))
  const added = own.map((element) => ({
    ...element,
    id: ids.get(element.id)!,
    board_id: boardId,
    content: holdingCopies(element.content, ids),
  }))
  // The ends are translated through the same map. If a connector runs from a to b and b wasn't
  // copied, it is dropped, as it would otherwise point to an element that isn't on the new board.
  const lines = connectors.flatMap((line) => {
    const [from_element_id, to_element_id] = [
      ids.get(line.from_element_id),
      ids.get(line.to_element_id),
    ]
    if (!from_element_id || !to_element_id) return []
    return [{ ...line, id: crypto.randomUUID(), board_id: boardId, from_element_id, to_element_id }]
  })
  // Empty lists are skipped and count as done. Promise.all joins both writes, so the failure of
  // either one counts as a failure of the copy.
  await leaveOut(() =>
    Promise.all([
      added.length ? changeKeptList(keptElements, userId, boardId, { added }).stored : undefined,
      lines.length
        ? changeKeptList(keptConnectors, userId, boardId, { added: lines }).stored
        : undefined,
    ]),
  )
}
