import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useMemberPicture } from '#core/stage/picture/pictureStore.ts'
import { useWidth } from '#core/ui/useWidth.ts'
import { boundsOf, grown } from '#lib/shapes/box.ts'
import { BoardDrawing } from '../pictures/BoardDrawing.tsx'
import type { Board } from '../records/boards.ts'
import { toConnectorView } from '../records/connectors.ts'
import type { BoardElement } from '../records/elements.ts'

/** The lowest, which are frames and large shapes, say most in a small picture. */
const mostDrawn = 120

const drawnOf = (boardId: string) =>
  tableQuery({
    key: ['slatewell-preview', boardId],
    tables: ['slatewell_elements', 'slatewell_connectors'],
    staleTime: 30_000,
    read: async (signal) => {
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
  const [box, setBox] = useState<HTMLElement | null>(null)
  const width = useWidth(box)
  const view = useMemo(() => {
    const bounds = boundsOf(data?.elements ?? [])
    return bounds && grown(bounds, 0.05 * Math.max(bounds.width, bounds.height, 200))
  }, [data])
  if (data && !view) {
    return (
      <p className="grid h-full place-items-center text-muted-foreground text-xs">
        Nothing on it yet
      </p>
    )
  }
  const scale = view ? Math.min(1, width / view.width, height / view.height) : 0
  return (
    <div ref={setBox} aria-hidden inert className="relative size-full overflow-hidden">
      {data && view && scale > 0 && (
        <div
          className="absolute top-0 left-0 origin-top-left"
          style={{
            transform: `translate(${width / 2}px, ${height / 2}px) scale(${scale}) translate(${-view.x - view.width / 2}px, ${-view.y - view.height / 2}px)`,
          }}
        >
          <BoardDrawing {...data} isSketchy={board.is_sketchy} usePicture={useMemberPicture} />
        </div>
      )}
    </div>
  )
}
