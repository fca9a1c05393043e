/*
 * Reads and edits clauses, and turns one into a section of a template. The library query lists the
 * standard clauses together with the workspace's own, while the record set is scoped to a
 * workspace. A section gets its blocks from the stored rich text, or from the plain text where
 * there is none.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import type { RichDocument, RichNode } from '#lib/richText/document.ts'
import { containingInGroup } from '#lib/searchPattern.ts'
import { newTemplateSection, type TemplateSection, variablesIn } from '#lib/templates/sections.ts'

export type TemplateClause = Row<'patternly_clauses'>

export const clauses = defineRecords({
  table: 'patternly_clauses',
  key: 'patternly-own-clauses',
  scope: 'workspace_id',
  order: [['title', 'asc']],
  messages: { added: 'Clause added', updated: 'Clause saved', removed: 'Clause deleted' },
})

export interface TemplateClauseFilters {
  language?: string
  categoryId?: string
  jurisdiction?: string
  search?: string
}

/** The standard clauses and those of the workspace. */
export const clauseLibrary = (workspaceId: string | undefined, filters: TemplateClauseFilters) =>
  tableQuery<TemplateClause[]>({
    key: ['patternly-clauses', workspaceId ?? null, filters],
    tables: ['patternly_clauses'],
    enabled: Boolean(workspaceId),
    staleTime: 300_000,
    read: async (signal) => {
      const { language, categoryId, jurisdiction, search = '' } = filters
      let query = supabase
        .from('patternly_clauses')
        .select()
        .or(`is_standard.is.true,workspace_id.eq.${workspaceId}`)
      if (language) query = query.eq('language', language)
      if (categoryId) query = query.eq('category_id', categoryId)
      // The column holds an array, and a clause matches when this code is among its jurisdictions.
      if (jurisdiction) query = query.contains('jurisdiction_codes', [jurisdiction])
      const text = search.trim()
      if (text) {
        // Conditions set one after another must all hold, so this second "or" group narrows the
        // result and can't bring back rows that the first one left out.
        const wanted = containingInGroup(text)
        query = query.or(`title.ilike.${wanted},body_text.ilike.${wanted}`)
      }
      // Titles may repeat, so the id settles their order. At most 1000 clauses are read.
      return dataOf(await query.order('title').order('id').limit(1000).abortSignal(signal)) ?? []
    },
  })

/** What a clause says, as the blocks of a text. */
export function clauseContent({ body_tiptap, body_text }: TemplateClause): RichNode[] {
  // Rich text counts as soon as its content is an array, even an empty one; the plain text is then
  // not looked at.
  const body = body_tiptap as unknown as RichDocument | null
  if (Array.isArray(body?.content)) return body.content
  // Two or more line breaks in a row end a paragraph, while a single one stays inside its text.
  // Blank parts are dropped, so a text of nothing but blanks gives no blocks.
  return body_text
    .split(/\n{2,}/)
    .filter((part) => part.trim())
    .map((text) => ({ type: 'paragraph', content: [{ type: 'text', text }] }))
}

export function clauseToSection(clause: TemplateClause): TemplateSection {
  const section = {
    ...newTemplateSection(clause.title),
    clause_id: clause.id,
    clause_slug: clause.slug,
    content: clauseContent(clause),
  }
  // The stored list of variables wins. Only when it is empty are they looked for in the section,
  // which therefore has to be put together first.
  const { variables_used } = clause
  return {
    ...section,
    variables: variables_used.length > 0 ? variables_used : variablesIn(section),
  }
}
