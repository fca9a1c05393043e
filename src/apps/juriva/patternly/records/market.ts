/*
 * Covers the marketplace: finding and opening templates, rating, buying and reporting them, and
 * offering one's own. Queries name the tables they rest on and writes name those they change,
 * which is what ties the two together. Searching, publishing and pricing go through database
 * functions. Buying asks a server function for a payment page and opens it.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { readObject } from '#lib/read.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { ownWindow } from './money.ts'

/**
 * Both the search and a single listing rest on all of these, so a new rating or purchase concerns
 * either one.
 */
const tables = [
  'patternly_listings',
  'patternly_template_pricing',
  'patternly_template_ratings',
  'patternly_template_installs',
  'patternly_purchases',
] as const

export type MarketOrder = 'newest' | 'trending' | 'rating' | 'installs'

export interface MarketplaceFilters {
  search?: string
  category?: string
  language?: string
  jurisdiction?: string
  order?: MarketOrder
  limit?: number
  ids?: string[]
}

/**
 * The filters are part of the key, so each combination of them is cached apart.
 */
export const marketplace = (workspaceId: string | undefined, filters: MarketplaceFilters) =>
  tableQuery({
    key: ['patternly-marketplace', workspaceId ?? null, filters],
    tables: [...tables],
    enabled: Boolean(workspaceId),
    // The fallback for the workspace is there for the types: enabled keeps the query from starting
    // by itself without an id.
    read: async () =>
      callDatabase('patternly_market', {
        p_workspace_id: workspaceId ?? '',
        p_search: filters.search,
        p_category: filters.category,
        p_language: filters.language,
        p_jurisdiction: filters.jurisdiction,
        p_order: filters.order,
        p_limit: filters.limit,
        p_ids: filters.ids,
      }),
  })

/**
 * One row of what the database function returns, so the type follows that function.
 */
export type MarketTemplate = Awaited<ReturnType<typeof callDatabase<'patternly_market'>>>[number]

export interface Listing {
  description: string | null
  body: RichDocument
  /** False for those who would have to buy it first: they see how it begins. */
  isWhole: boolean
  /**
   * Null where the answer holds no rating as a number.
   */
  ownRating: number | null
}

export const listing = (templateId: string, workspaceId: string | undefined) =>
  tableQuery<Listing | null>({
    key: ['patternly-listing', templateId, workspaceId ?? null],
    tables: [...tables],
    enabled: Boolean(workspaceId),
    read: async () => {
      const found = await callDatabase('read_patternly_listing', {
        p_template_id: templateId,
        p_workspace_id: workspaceId ?? '',
      })
      // A template that isn't found is an answer, not a failure.
      if (!found) return null
      // The answer is loose JSON, so these fields are checked one by one. Only a real true makes a
      // listing whole; if the field is missing, the body counts as just the beginning.
      const { description, body, is_whole, own_rating } = readObject(found)
      return {
        description: typeof description === 'string' ? description : null,
        body: body as RichDocument,
        isWhole: is_whole === true,
        ownRating: typeof own_rating === 'number' ? own_rating : null,
      }
    },
  })

/** How often a workspace's own template was looked at, day by day, the oldest first. */
export const templateViewSeries = (templateId: string, days = 30) =>
  tableQuery({
    key: ['patternly-view-series', templateId, days],
    tables: ['patternly_listings'],
    // The number of days is in the key too, so 7 days and 30 days are cached apart.
    read: () => callDatabase('patternly_view_series', { p_template_id: templateId, p_days: days }),
  })

/**
 * Each user has one rating per template. onConflict names that pair, so a 4 given after a 2
 * replaces it instead of adding a row. The table needs a unique constraint on the two columns for
 * this.
 */
export const rateTemplate = (template_id: string, user_id: string, rating: number) =>
  write({
    run: async () =>
      dataOf(
        await supabase
          .from('patternly_template_ratings')
          .upsert({ template_id, user_id, rating }, { onConflict: 'template_id,user_id' })
          .select('rating')
          .single(),
      ),
    changes: ['patternly_template_ratings'],
    success: 'Rating saved',
    failure: 'Could not save rating',
  })

/** Sends the buyer to the page on which they pay. Their window is where that page leads back to. */
export const buyTemplate = (template_id: string, buyer_workspace_id: string) =>
  write({
    // Success means only that the page was asked for and opened, not that anything was paid.
    // followPurchase in money.ts asks later what became of the payment.
    run: async () => {
      const { url = '' } = await callFunction('patternly-checkout', {
        template_id,
        buyer_workspace_id,
        window: ownWindow(),
      })
      // With noopener the new page gets no handle on this window. It also makes window.open return
      // null, so the result can't tell whether a tab was opened.
      window.open(url, '_blank', 'noopener,noreferrer')
    },
    changes: ['patternly_purchases'],
    failure: 'The payment page didn’t open',
  })

export type TemplateCollection = Row<'patternly_collections'>

/**
 * A ready query and not a function, since it takes no arguments: the collections are the same for
 * each workspace.
 */
export const allCollections = tableQuery<TemplateCollection[]>({
  key: ['ptn-collections-all'],
  tables: ['patternly_collections'],
  // Collections with an equal display_order are put in order by id, so they don't change places
  // between reads.
  read: async () =>
    dataOf(
      await supabase
        .from('patternly_collections')
        .select()
        .order('display_order')
        .order('id')
        .limit(500),
    ) ?? [],
})

/** The templates of a shelf, in its order. */
export const collectionItems = (collectionId: string | undefined) =>
  tableQuery<string[]>({
    key: ['ptn-collection-items', collectionId ?? null],
    tables: ['patternly_collection_items'],
    enabled: Boolean(collectionId),
    // Gives only ids, in the form that the ids filter of the marketplace takes.
    read: async () => {
      const rows = dataOf(
        await supabase
          .from('patternly_collection_items')
          .select('template_id')
          .eq('collection_id', collectionId ?? '')
          .order('display_order')
          .order('template_id')
          .limit(200),
      )
      return (rows ?? []).map(({ template_id }) => template_id)
    },
  })

/**
 * The newest comes first, so the first row is the latest request for a template.
 */
export const publishRequests = defineRecords({
  table: 'patternly_publish_requests',
  key: 'ptn-pubreq',
  scope: 'template_id',
  order: [['created_at', 'desc']],
})

/** What a template costs, or null where nobody set a price. */
export const templatePricing = (templateId: string) =>
  tableQuery<Row<'patternly_template_pricing'> | null>({
    key: ['ptn-pricing', templateId],
    tables: ['patternly_template_pricing'],
    // maybeSingle gives null when there is no row, where single would fail. More than one row is
    // still an error.
    read: async () =>
      dataOf(
        await supabase
          .from('patternly_template_pricing')
          .select()
          .eq('template_id', templateId)
          .maybeSingle(),
      ),
  })

/**
 * Versions and templates are named beside the requests, so queries on those are also told of the
 * change.
 */
export const submitTemplate = (p_template_id: string, p_notes: string) =>
  write({
    run: () => callDatabase('submit_patternly_template', { p_template_id, p_notes }),
    changes: ['patternly_publish_requests', 'patternly_template_versions', 'patternly_templates'],
    success: 'Publish request submitted',
    failure: 'Submit failed',
  })

/**
 * The price is in hundredths: 1999 stands for 19.99, which is what fromMinor makes of it.
 */
export const savePrice = (p_template_id: string, p_price_minor: number, p_currency: string) =>
  write({
    run: () => callDatabase('set_patternly_price', { p_template_id, p_price_minor, p_currency }),
    changes: ['patternly_template_pricing'],
    success: 'Pricing saved',
    failure: 'Save failed',
  })

/**
 * Concerns a request only. Taking down what is already on the marketplace is for withdrawListing,
 * which names the template as changed too.
 */
export const withdrawRequest = (p_template_id: string) =>
  write({
    run: () => callDatabase('withdraw_patternly_request', { p_template_id }),
    changes: ['patternly_publish_requests'],
    success: 'Taken back',
  })

export const withdrawListing = (p_template_id: string) =>
  write({
    run: () => callDatabase('withdraw_patternly_listing', { p_template_id }),
    changes: ['patternly_listings', 'patternly_templates'],
    success: 'Taken off the marketplace',
  })

/**
 * The id isn't sent along. It holds the query back until there is a user, and keeps one user's
 * answer from being shown to the next. An answer stays fresh for five minutes.
 */
export const isCurator = (userId: string | undefined) =>
  tableQuery({
    key: ['patternly-is-curator', userId ?? null],
    tables: ['patternly_curators'],
    enabled: Boolean(userId),
    staleTime: 300_000,
    read: () => callDatabase('is_template_curator', {}),
  })

export const reportTemplate = (report: {
  template_id: string
  category: string
  reason: string
  details: string | null
}) =>
  write({
    // No select follows the insert, so the row isn't read back and whoever reports needs no right
    // to read reports.
    run: async () => {
      const { error } = await supabase.from('patternly_abuse_reports').insert(report)
      // People see this plain message, while the database's own error stays attached as the cause.
      if (error) throw new BackendError('unknown', 'Failed to submit report', { cause: error })
    },
    changes: ['patternly_abuse_reports'],
    success: 'Report submitted — curators will review it.',
  })

/** An amount in hundredths, as people write it. */
export const fromMinor = (minor: number) => minor / 100
