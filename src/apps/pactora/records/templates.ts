/*
 * Sets up a workspace's contract templates, last changed first, and the categories for them, in
 * order of position. Both are scoped by workspace, each with a table, key and messages of its own.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type ContractTemplate = Row<'pactora_templates'>
export type ContractTemplateCategory = Row<'pactora_template_categories'>

export const templates = defineRecords({
  table: 'pactora_templates',
  key: 'pactora-templates',
  scope: 'workspace_id',
  order: [['updated_at', 'desc']],
  messages: {
    updated: 'Template updated',
    removed: 'Template deleted',
    refused: 'Failed to update template',
    notRemoved: 'Failed to delete template',
  },
})

/**
 * Has messages for adding alone, whether it works or fails.
 */
export const templateCategories = defineRecords({
  table: 'pactora_template_categories',
  key: 'pactora-template-categories',
  scope: 'workspace_id',
  order: [['position', 'asc']],
  messages: { added: 'Category created', notAdded: 'Failed to create category' },
})
