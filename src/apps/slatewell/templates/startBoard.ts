import { leaveOut } from '#core/live/offerUndo.ts'
import { changeKeptList } from '#core/live/useKeptList.ts'
import { newConnectorRow, newRow } from '../board/boardControl.ts'
import type { Board } from '../records/boards.ts'
import { keptConnectors } from '../records/connectors.ts'
import { keptElements } from '../records/elements.ts'
import { fromTemplate } from './fromTemplate.ts'
import { boardTemplates } from './templates.ts'

/** Puts a template on a board that has just been made. */
export function startBoard(userId: string, boardId: string, templateId: string): void {
  const template = boardTemplates.find(({ id }) => id === templateId)
  if (!template) return
  const board = { id: boardId } as Board
  const { elements, connectors } = fromTemplate(template.elements, { x: 0, y: 0 })
  const added = elements.map((element, i) => newRow({ userId, board }, element, i + 1))
  const lines = connectors.map((line) => newConnectorRow(boardId, line))
  leaveOut(() => {
    changeKeptList(keptElements, userId, boardId, { added })
    if (lines.length) changeKeptList(keptConnectors, userId, boardId, { added: lines })
  })
}
