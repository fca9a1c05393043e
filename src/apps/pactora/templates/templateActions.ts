/*
 * Creates or copies a template through database functions, with `write` told which table changes
 * and what to say on success or failure.
 */
import type { Json } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'

/**
 * Shared by both actions, as each adds to the same table.
 */
const changes = ['pactora_templates'] as const

interface NewTemplate {
  workspace_id: string
  name: string
  description: string | null
  contract_type: string
  category_id: string | null
}

/**
 * Content is optional: taking over a ready-made template passes it.
 */
export const createTemplate = (template: NewTemplate, content?: Json) =>
  write({
    run: () =>
      callDatabase('pactora_add_template', {
        p_template: template as unknown as Json,
        p_content: content,
      }),
    changes,
    success: 'Template created',
    failure: 'Failed to create template',
  })

export const copyTemplate = (id: string) =>
  write({
    run: () => callDatabase('pactora_copy_template', { p_template_id: id }),
    changes,
    success: 'Template created',
    failure: 'Failed to create template',
  })
