/*
 * Defines the stored planned sends of a workspace, earliest first, and the messages for changes to
 * them.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

/**
 * The conflict is filled in by withConflicts, with null where nothing clashes.
 */
export type PlannedSend = Row<'heraldo_scheduled_sends'> & { conflict: string | null }

export const plannedSends = defineRecords({
  table: 'heraldo_scheduled_sends',
  key: 'heraldo-scheduled-sends',
  scope: 'workspace_id',
  order: [['scheduled_at', 'asc']],
  messages: { added: 'Send planned', updated: 'Plan changed', removed: 'Plan deleted' },
})
