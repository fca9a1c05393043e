/*
 * Fills a new board from a template chosen by id. The shapes become rows around the point 0, 0 and
 * are added to the kept lists, elements before the connectors that refer to them. An unknown id
 * leaves the board as it is.
 */
import { leaveOut } from '#core/live/offerUndo.ts'
import { changeKeptList } from '#core/live/useKeptList.ts'
import { newConnectorRow, newRow } from '../board/boardControl.ts'
import type { Board } from '../records/boards.ts'
import { keptConnectors } from '../records/connectors.ts'
import { keptElements } from '../records/elements.ts'
import { fromTemplate } from './fromTemplate.ts'
import { boardTemplates, type TemplateShape } from './templates.ts'

/** A template as rows of a board. */
export function rowsOf(shapes: readonly TemplateShape[], userId: string, boardId: string) {
  // Only the id is filled in, so `newRow` can count on no other field of the board.
  const board = { id: boardId } as Board
  const { elements, connectors } = fromTemplate(shapes, { x: 0, y: 0 })
  // The third argument counts from 1 in the template's order, so the first shape, such as a frame,
  // gets the lowest number.
  return {
    elements: elements.map((element, i) => newRow({ userId, board }, element, i + 1)),
    connectors: connectors.map((line) => newConnectorRow(boardId, line)),
  }
}

/** Puts a template on a board that has just been made. */
export function startBoard(userId: string, boardId: string, templateId: string): void {
  const template = boardTemplates.find(({ id }) => id === templateId)
  if (!template) return
  const { elements, connectors } = rowsOf(template.elements, userId, boardId)
  leaveOut(() => {
    changeKeptList(keptElements, userId, boardId, { added: elements })
    if (connectors.length) {
      changeKeptList(keptConnectors, userId, boardId, { added: connectors })
    }
  })
}
