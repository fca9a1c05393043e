/*
 * Writes a board's elements and connectors into a JSON file and puts such a file back onto a
 * board. Importing goes through putElements, as pasting does, so it adds copies under new ids and
 * leaves what is already there.
 */
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { toast } from '#core/ui/toast.tsx'
import { isObject } from '#lib/read.ts'
import type { BoardControl } from './boardControl.ts'
import { putElements } from './clipboard.ts'

/** Saves a board as a file, in the form of a snapshot. */
export function saveBoardFile(board: BoardControl): void {
  const { elements, connectors, board: row } = board.lists()
  // Drops what is no letter, digit, space, underscore or hyphen: "Q3: Plan/Draft" becomes "Q3
  // PlanDraft.json". If nothing is left, the name is "board".
  saveTextFile(
    `${row.title.replace(/[^\p{L}\p{N} _-]/gu, '').trim() || 'board'}.json`,
    JSON.stringify({ elements, connectors }),
    'application/json',
  )
}

/** Reads what was saved into a file onto the board. */
export function importInto(board: BoardControl): void {
  const field = document.createElement('input')
  field.type = 'file'
  field.accept = '.json'
  field.onchange = async () => {
    const [file] = field.files ?? []
    if (!file) return
    try {
      const stored: unknown = JSON.parse(await file.text())
      if (!isObject(stored) || !Array.isArray(stored.elements))
        throw new Error('This is no board that was saved here.')
      // Awaited so that a failure reaches the catch below, and so that the elements are on the
      // board before the view is fitted to them.
      await putElements(
        board,
        { elements: stored.elements, connectors: stored.connectors },
        board.stage.view.middle(),
      )
      board.stage.view.fit(board.lists().elements, { most: 1 })
    } catch (error) {
      // JSON.parse throws a SyntaxError, whose own wording says little to a reader; other errors
      // speak for themselves.
      const reason =
        error instanceof SyntaxError
          ? 'This is no board that was saved here.'
          : (error as Error).message
      toast.error('The file could not be read', { description: reason })
    }
  }
  field.click()
}
