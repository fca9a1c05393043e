/*
 * Manages the public links through which people fill in a template. Links are listed, with a fixed
 * set of columns, through the record set, but are made and changed by a server function. A link's
 * address and whether it still works are worked out from its row. Its submissions are read along
 * with the documents that came of them.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { type BodyOf, callFunction } from '#core/data/functions.ts'
import { publicLink } from '#core/data/pageSettings.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { documentColumns, type GeneratedDocument } from './documents.ts'

/**
 * Feeds both the query and the TemplatePublicLink type, so a column has to be added here before
 * code can use it.
 */
const columns = [
  'id',
  'workspace_id',
  'template_id',
  'token',
  'title',
  'output_format',
  'collect_email',
  'brand_color',
  'thank_you_message',
  'notify_emails',
  'require_password',
  'max_uses',
  'use_count',
  'is_active',
  'expires_at',
  'created_by',
  'created_at',
] as const

export const publicLinks = defineRecords({
  table: 'patternly_public_links',
  key: 'patternly_public_links',
  scope: 'workspace_id',
  columns,
  order: [['created_at', 'desc']],
  messages: { updated: 'Public link updated', removed: 'Public link deleted' },
})

export type TemplatePublicLink = Pick<Row<'patternly_public_links'>, (typeof columns)[number]>

/**
 * The token alone identifies the link in its address.
 */
export const linkAddress = ({ token }: Pick<TemplatePublicLink, 'token'>) =>
  publicLink(`/fill-in/${token}`)

/**
 * The link must be switched on, not expired and not used up. Null in expires_at or max_uses means
 * no such limit. With max_uses at 5, a use_count of 4 still works and 5 doesn't; a link is over at
 * the very moment of its expiry, by the clock of this device.
 */
export const worksStill = ({ is_active, expires_at, max_uses, use_count }: TemplatePublicLink) =>
  is_active &&
  !(expires_at && Date.parse(expires_at) <= Date.now()) &&
  !(max_uses !== null && use_count >= max_uses)

/**
 * Serves new and existing links alike: a wish that has a link_id is announced as an update, any
 * other as a new link.
 */
export const createLink = (wish: BodyOf<'patternly-link'>) =>
  write({
    run: () => callFunction('patternly-link', wish),
    changes: ['patternly_public_links'],
    success: 'link_id' in wish ? 'Public link updated' : 'Public link created',
    failure: 'link_id' in wish ? 'Update failed' : 'Failed to create link',
  })

type Submission = Row<'patternly_public_link_submissions'> & {
  /** Null once it was deleted. */
  document: GeneratedDocument | null
}

/** Who filled a link in, each with what came of it. */
export const submissions = (linkId: string) =>
  tableQuery({
    key: ['patternly-link-submissions', linkId],
    tables: ['patternly_public_link_submissions'],
    // Gives the latest 200. The column list is joined at run time, so the client can't work out
    // the row type from it; overrideTypes states it, and merge: false replaces the inferred type
    // instead of mixing the two.
    read: async () =>
      dataOf(
        await supabase
          .from('patternly_public_link_submissions')
          .select(`*, document:patternly_generated_documents(${documentColumns.join(',')})`)
          .eq('link_id', linkId)
          .order('created_at', { ascending: false })
          .order('id')
          .limit(200)
          .overrideTypes<Submission[], { merge: false }>(),
      ) ?? [],
  })
