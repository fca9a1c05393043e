import { leaveOut } from '#core/live/offerUndo.ts'
import { changeKeptList } from '#core/live/useKeptList.ts'
import { newRow } from '../board/boardControl.ts'
import type { Board } from '../records/boards.ts'
import { keptElements } from '../records/elements.ts'
import { boardTemplates } from './templates.ts'

/** Puts a template on a board that has just been made. */
export function startBoard(userId: string, boardId: string, templateId: string): void {
  const template = boardTemplates.find(({ id }) => id === templateId)
  if (!template) return
  const board = { id: boardId } as Board
  const added = template.elements.map(({ dx, dy, width, height, ...shape }, i) =>
    newRow(
      { userId, board },
      { ...shape, width, height, x: dx - width / 2, y: dy - height / 2 },
      i + 1,
    ),
  )
  leaveOut(() => changeKeptList(keptElements, userId, boardId, { added }))
}
