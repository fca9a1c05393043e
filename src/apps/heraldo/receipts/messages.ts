/*
 * Holds the data access for transactional emails: the records of messages and templates, the
 * figures per template and the retry of a message. The parts are tied together by table names:
 * retryMessage reports a change to the table that messageFigures says it reads.
 */
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export type TransactionalMessage = Row<'heraldo_transactional_messages'>
export type TransactionalTemplate = Row<'heraldo_transactional_templates'>

export const transactionalMessages = defineRecords({
  table: 'heraldo_transactional_messages',
  key: 'heraldo-transactional-messages',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
})

export const transactionalTemplates = defineRecords({
  table: 'heraldo_transactional_templates',
  key: 'heraldo-transactional-templates',
  scope: 'workspace_id',
  order: [['slug', 'asc']],
  messages: { added: 'Template created', updated: 'Template saved', removed: 'Template deleted' },
})

export const messageFigures = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['heraldo-transactional-messages', 'figures', workspaceId ?? null],
    tables: ['heraldo_transactional_messages'],
    enabled: Boolean(workspaceId),
    // The fallback for the id satisfies the type. A query that isn't enabled doesn't read by
    // itself, so it stays unused while the workspace is unknown.
    read: () => callDatabase('heraldo_message_figures', { p_workspace_id: workspaceId ?? '' }),
  })

/**
 * Taken from what the database function returns, one element of its array, so a changed column
 * shows up as a type error where it is used.
 */
export type TemplateStats = Awaited<
  ReturnType<typeof callDatabase<'heraldo_message_figures'>>
>[number]

export const retryMessage = (id: string) =>
  write({
    run: () => callDatabase('heraldo_retry_message', { p_id: id }),
    changes: ['heraldo_transactional_messages'],
    success: 'On its way again',
  })
