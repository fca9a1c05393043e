import type { UndoHistory } from '#core/live/useUndoHistory.ts'

/** What a step in a workbook was about. */
export type ChangeKind = 'cells' | 'rows' | 'columns' | 'formats' | 'import'

export type SheetHistory = UndoHistory<ChangeKind>
