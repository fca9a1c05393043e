/*
 * Builds the queries that read a template's saved versions; nothing here writes. The lists leave
 * the document body out, since it can be large, and versionText fetches it for one version by id.
 * Each query carries a key with its parameter and the tables it reads from. The workspace
 * changelog takes the same columns and adds the title of the template.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { RichDocument } from '#lib/richText/document.ts'

/**
 * Has to name the same columns as TemplateVersion below: the select is a plain string, while the
 * type is written by hand.
 */
const columns = 'id, template_id, version, revision, title, changelog, created_by, created_at'
export type TemplateVersion = Pick<
  Row<'patternly_template_versions'>,
  | 'id'
  | 'template_id'
  | 'version'
  | 'revision'
  | 'title'
  | 'changelog'
  | 'created_by'
  | 'created_at'
>

/** The versions of a template, the newest first. */
export const templateVersions = (templateId: string) =>
  tableQuery<TemplateVersion[]>({
    key: ['patternly-template-versions', templateId],
    tables: ['patternly_template_versions'],
    read: async () =>
      dataOf(
        await supabase
          .from('patternly_template_versions')
          .select(columns)
          .eq('template_id', templateId)
          .order('version', { ascending: false })
          .limit(500),
      ) ?? [],
  })

/**
 * With no id the query stays disabled and its key ends in null.
 */
export const versionText = (id: string | undefined) =>
  tableQuery<RichDocument>({
    key: ['patternly-version-text', id ?? null],
    tables: [],
    enabled: Boolean(id),
    // What was kept as a version never changes.
    staleTime: Number.POSITIVE_INFINITY,
    // The empty string only satisfies the type, as enabled keeps the read from running without an
    // id. single() makes it an error if no row matches, and throwOnError turns that into a
    // rejection.
    read: async () => {
      const { data } = await supabase
        .from('patternly_template_versions')
        .select('body_tiptap')
        .eq('id', id ?? '')
        .single()
        .throwOnError()
      return data.body_tiptap as unknown as RichDocument
    },
  })

export interface ChangelogEntry extends TemplateVersion {
  template_title: string
}

/** The newest versions of all of a workspace's templates. */
export const changelog = (workspaceId: string | undefined) =>
  tableQuery<ChangelogEntry[]>({
    key: ['patternly_changelog', workspaceId ?? null],
    tables: ['patternly_template_versions', 'patternly_templates'],
    enabled: Boolean(workspaceId),
    // The inner join leaves out versions whose template can't be read. Sorting by id as well keeps
    // versions with an equal created_at in a steady order, also at the cut after 100.
    read: async () => {
      const rows = dataOf(
        await supabase
          .from('patternly_template_versions')
          .select(`${columns}, template:patternly_templates!inner(title)`)
          .eq('workspace_id', workspaceId ?? '')
          .order('created_at', { ascending: false })
          .order('id')
          .limit(100),
      )
      // Flattens the joined template: { version: 3, template: { title: 'Lease' } } becomes {
      // version: 3, template_title: 'Lease' }.
      return (rows ?? []).map(({ template, ...row }) => ({
        ...row,
        template_title: template.title,
      }))
    },
  })
