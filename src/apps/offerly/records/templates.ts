/*
 * Keeps a workspace's own templates in the database and reads the ready-made ones from a Markdown
 * file in the app. Both carry their text as a rich document in `content`, so a ready one can be
 * added as an own one without conversion.
 */
import type { Json, Row } from '#core/data/client.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { fromMarkdown } from '#lib/richText/fromMarkdown.ts'
import type { PageKey } from '../parts/pages.ts'

export type Template = Row<'offerly_templates'>

const listed = {
  table: 'offerly_templates',
  key: 'offerly-templates',
  scope: 'workspace_id',
  order: [['name', 'asc']],
} satisfies Parameters<typeof defineRecords<'offerly_templates'>>[0]

export const templates = defineRecords({
  ...listed,
  messages: {
    added: 'Template created',
    updated: 'Template saved',
    removed: 'Template deleted',
  },
})

const copies = defineRecords({ ...listed, messages: { added: 'Template duplicated' } })

export const duplicateTemplate = (template: Template) => {
  // Only these fields are taken over. Spreading the whole row would send the old `id` along with
  // the copy.
  const { workspace_id, name, type, description, content } = template
  return copies.add({ workspace_id, name: `${name} (Copy)`, type, description, content })
}

/** One that the app brings along. */
export interface ReadyTemplate {
  name: string
  type: PageKey
  description: string
  content: Json
}

/** "# type: Name", a line on what it is for, and the text below it. */
export const readyTemplates = tableQuery<ReadyTemplate[]>({
  key: ['offerly-ready-templates'],
  tables: [],
  staleTime: Number.POSITIVE_INFINITY,
  read: async () => {
    // Imported on first read, so the texts load only when somebody needs them.
    const { default: text } = await import('./readyTemplates.md?raw')
    // Splits only at "# " at the start of a line: "## Scope" stays within a body, while a body
    // line such as "# Scope" would begin a part of its own.
    return text.split(/^# /m).flatMap((part) => {
      const [, type, name, description, body] =
        /^(docs|proposal|sales): (.+)\n\n(.+)\n\n([\s\S]*?)\s*$/.exec(part) ?? []
      // A part that doesn't fit the pattern leaves all of these undefined and is dropped without
      // notice, as is whatever precedes the first heading.
      if (!type || !name || !description || !body) return []
      const content: RichDocument = fromMarkdown(body)
      return [{ type: type as PageKey, name, description, content: content as unknown as Json }]
    })
  },
})
