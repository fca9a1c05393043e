/*
 * Draws a board small from its stored rows. `drawnOf` describes a query that fetches elements and
 * connectors side by side, and `BoardPreview` hands the result to `FittedDrawing`.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { Board } from '../records/boards.ts'
import { toConnectorView } from '../records/connectors.ts'
import type { BoardElement } from '../records/elements.ts'
import { FittedDrawing } from './FittedDrawing.tsx'

/** The lowest, which are frames and large shapes, say most in a small picture. */
const mostDrawn = 120

/**
 * The board's id is part of the key, so each board is cached by itself, and stays fresh for 30
 * seconds.
 */
const drawnOf = (boardId: string) =>
  tableQuery({
    key: ['slatewell-preview', boardId],
    tables: ['slatewell_elements', 'slatewell_connectors'],
    staleTime: 30_000,
    read: async (signal) => {
      // Sorting by `id` as well settles ties in `z_index`, so the cut at 120 falls in the same
      // place each time. The signal ends both requests when the query is cancelled.
      const [elements, connectors] = await Promise.all([
        supabase
          .from('slatewell_elements')
          .select()
          .eq('board_id', boardId)
          .eq('is_visible', true)
          .order('z_index')
          .order('id')
          .limit(mostDrawn)
          .abortSignal(signal),
        supabase
          .from('slatewell_connectors')
          .select()
          .eq('board_id', boardId)
          .order('created_at')
          .order('id')
          .limit(mostDrawn)
          .abortSignal(signal),
      ])
      return {
        elements: (dataOf(elements) ?? []) as unknown as BoardElement[],
        connectors: (dataOf(connectors) ?? []).map(toConnectorView),
      }
    },
  })

interface BoardPreviewProps {
  board: Board
  /** In pixels. */
  height: number
}

/** What stands on a board that has no picture yet, small. */
export function BoardPreview({ board, height }: BoardPreviewProps) {
  const { data } = useQuery(drawnOf(board.id))
  // Asks for `data` first: while it is still loading the preview stays blank and does not claim
  // that the board is empty.
  if (data && data.elements.length === 0) {
    return (
      <p className="grid h-full place-items-center text-muted-foreground text-xs">
        Nothing on it yet
      </p>
    )
  }
  return data ? <FittedDrawing {...data} isSketchy={board.is_sketchy} height={height} /> : null
}
