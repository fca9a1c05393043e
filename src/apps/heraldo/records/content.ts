/*
 * Declares the records for snippets, dynamic content rules, templates and custom fields. Each
 * definition ties a table to a key, the workspace column as scope, a sort order and the messages
 * for adding, saving and deleting, so that whoever uses these records shares one set of rules per
 * table.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type Snippet = Row<'heraldo_content_snippets'>
export type DynamicRule = Row<'heraldo_dynamic_content_rules'>
export type Template = Row<'heraldo_templates'>

const scope = 'workspace_id'

/**
 * Favourites come first, since a descending sort puts true before false; within each group the
 * names run from A to Z.
 */
export const snippets = defineRecords({
  table: 'heraldo_content_snippets',
  key: 'heraldo-content-snippets',
  scope,
  order: [
    ['is_favorite', 'desc'],
    ['name', 'asc'],
  ],
  messages: { added: 'Snippet saved', updated: 'Snippet saved', removed: 'Snippet deleted' },
})

export const dynamicRules = defineRecords({
  table: 'heraldo_dynamic_content_rules',
  key: 'heraldo-dynamic-content',
  scope,
  order: [['priority', 'desc']],
  messages: {
    added: 'Dynamic content rule created',
    updated: 'Rule saved',
    removed: 'Rule deleted',
  },
})

export const templates = defineRecords({
  table: 'heraldo_templates',
  key: 'heraldo-templates',
  scope,
  order: [['updated_at', 'desc']],
  messages: { added: 'Template created', updated: 'Template saved', removed: 'Template deleted' },
})

export const customFields = defineRecords({
  table: 'heraldo_custom_fields',
  key: 'heraldo-custom-fields',
  scope,
  order: [['label', 'asc']],
  messages: { added: 'Custom field created', updated: 'Field saved', removed: 'Field deleted' },
})
