/*
 * Reads templates, their texts, and the standard ones, and copies templates into a workspace.
 * Lists and details share one set of columns without the body, which templateText fetches
 * separately when it is needed. A copy is made by a database function, so the text doesn't pass
 * through the browser.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { RichDocument } from '#lib/richText/document.ts'

/** Without the texts, which can be long. */
const columns = [
  'id',
  'workspace_id',
  'slug',
  'title',
  'description',
  'summary',
  'category_id',
  'jurisdiction_codes',
  'languages',
  'primary_language',
  'revision',
  'writers',
  'variables_schema',
  'output_formats',
  'signature_required',
  'signature_party_keys',
  'is_personal',
  'tags',
  'cover_image_url',
  'estimated_minutes',
  'difficulty',
  'is_standard',
  'is_published',
  'is_approved',
  'approved_at',
  'version',
  'parent_template_id',
  'created_by',
  'created_at',
  'updated_at',
] as const

export const templates = defineRecords({
  table: 'patternly_templates',
  key: 'patternly-templates',
  scope: 'workspace_id',
  columns,
  order: [['updated_at', 'desc']],
  messages: { added: 'Template created', updated: 'Template saved', removed: 'Template deleted' },
})

export type Template = Pick<Row<'patternly_templates'>, (typeof columns)[number]>

/** Those that come with the app. */
export const standardTemplates = tableQuery<Template[]>({
  key: ['patternly-templates', 'standard'],
  tables: ['patternly_templates'],
  staleTime: 600_000,
  // Counts as fresh for ten minutes (600,000 ms). The columns are joined with commas at run time,
  // and the cast to '*' only gives the result the type of a full row, which the query then narrows
  // to Template.
  read: async (signal) =>
    dataOf(
      await supabase
        .from('patternly_templates')
        .select(columns.join() as '*')
        .eq('is_standard', true)
        .order('title')
        .limit(500)
        .abortSignal(signal),
    ) ?? [],
})

export const templateDetail = (id: string | undefined) =>
  tableQuery<Template | null>({
    key: ['patternly-templates', 'detail', id ?? null],
    tables: ['patternly_templates'],
    enabled: Boolean(id),
    // A template that doesn't exist, or that this person can't see, gives null and no error.
    read: async () =>
      dataOf(
        await supabase
          .from('patternly_templates')
          .select(columns.join() as '*')
          .eq('id', id ?? '')
          .maybeSingle(),
      ),
  })

/**
 * The two belong together: a save names the revision that its text began with, and is turned down
 * if another one has been stored since.
 */
export interface TemplateText {
  revision: number
  body: RichDocument
}

export const templateText = (id: string | undefined) =>
  tableQuery<TemplateText>({
    key: ['patternly-text', id ?? null],
    tables: ['patternly_templates'],
    enabled: Boolean(id),
    // Both come from one row in one read, so they always match. Unlike templateDetail, this throws
    // if there is no such row.
    read: async () => {
      const { data } = await supabase
        .from('patternly_templates')
        .select('revision, body_tiptap')
        .eq('id', id ?? '')
        .single()
        .throwOnError()
      return { revision: data.revision, body: data.body_tiptap as unknown as RichDocument }
    },
  })

/** Into a workspace: another one of its own, a standard one, or one of the marketplace. */
export const copyTemplate = (id: string, workspaceId: string, success: string) =>
  write({
    // Names the registry of fields as changed too, not just the templates.
    run: () =>
      callDatabase('copy_patternly_template', { p_source_id: id, p_workspace_id: workspaceId }),
    changes: ['patternly_templates', 'patternly_variables_registry'],
    success,
    failure: 'The template wasn’t copied',
  })
