/*
 * Reads and changes the stored brands of one workspace and turns their loose colour data into
 * something the screens can draw. The hook joins a cached query with three actions; each action
 * catches its own errors, tells the user by toast and has the table's queries refreshed, so
 * callers needn't reload anything. Fetching goes through backend functions, deletion straight to
 * the row. The small helpers outside the hook work on plain values, which lets them be tested
 * alone.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { toBackendError } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { refreshTables, tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { removeRow } from '#core/data/records.ts'
import { toast } from '#core/ui/toast.tsx'
import { isObject, readList, readObject, readText } from '#lib/read.ts'

export type RetrivoBrand = Row<'retrivo_brands'>

const tables = ['retrivo_brands'] as const

/**
 * The workspace id is part of the key, so the lists of two workspaces don't mix in the cache.
 */
const brandsOf = (workspaceId: string | undefined) =>
  tableQuery<RetrivoBrand[]>({
    key: ['retrivo-brands', workspaceId ?? null],
    tables: [...tables],
    enabled: Boolean(workspaceId),
    // Read page by page. Ordering by id as well settles ties in updated_at; without it, rows with
    // equal times could be repeated or skipped between pages.
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .from('retrivo_brands')
          .select('*')
          .eq('workspace_id', workspaceId ?? '')
          .order('updated_at', { ascending: false })
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

/**
 * Uses || rather than ??, so an empty name gives way to the domain as well.
 */
export const brandName = ({ name, domain }: Pick<RetrivoBrand, 'name' | 'domain'>): string =>
  name || domain

/** At most this many domains go into one request. */
export const groupSize = 10

/**
 * For 25 domains, 25 / 10 rounds up to 3 groups, cut at 0–10, 10–20 and 20–25. An empty list gives
 * no groups, and so no requests.
 */
export const inGroups = (domains: readonly string[]): string[][] =>
  Array.from({ length: Math.ceil(domains.length / groupSize) }, (_, at) =>
    domains.slice(at * groupSize, (at + 1) * groupSize),
  )

const reasonOf = (error: unknown) => toBackendError(error).message

export function useRetrivoBrands(workspaceId: string | undefined) {
  const query = useQuery(brandsOf(workspaceId))

  const fetchBrand = async (domain: string, forceRefresh = false): Promise<boolean> => {
    try {
      const { brand, cached } = await callFunction('retrivo-brand', {
        domain,
        workspace_id: workspaceId ?? '',
        force_refresh: forceRefresh,
      })
      toast.success(
        cached
          ? `Loaded ${brandName(brand)} from cache`
          : `Fetched brand assets for ${brandName(brand)}`,
      )
      return true
    } catch (error) {
      toast.error(`Failed to fetch brand: ${reasonOf(error)}`)
      return false
    } finally {
      // Runs after success and failure. It isn't awaited, so the caller gets its answer without
      // waiting for the list to be read again.
      void refreshTables(tables)
    }
  }

  const deleteBrand = async (id: string): Promise<void> => {
    try {
      await removeRow('retrivo_brands', id)
      toast.success('Brand removed')
    } catch (error) {
      toast.error(`Failed to delete: ${reasonOf(error)}`)
    }
    void refreshTables(tables)
  }

  const batchFetchBrands = async (
    domains: readonly string[],
    forceRefresh: boolean,
    onProgress: (done: number) => void,
  ): Promise<boolean> => {
    const count = { fetched: 0, cached: 0, error: 0 }
    try {
      let done = 0
      // The groups go out one after another. If a request throws, the remaining groups aren't
      // sent, but those before it stay done and are already counted in the progress.
      for (const group of inGroups(domains)) {
        const { results } = await callFunction('retrivo-batch-brands', {
          domains: group,
          workspace_id: workspaceId ?? '',
          force_refresh: forceRefresh,
        })
        // Each status is used as a key of count, so a new status from the backend needs an entry
        // there too.
        for (const { status } of results) count[status] += 1
        // Adds the size of the group, not its successes: a domain that ended in an error moves the
        // progress on as well.
        done += group.length
        onProgress(done)
        void refreshTables(tables)
      }
      toast.success(
        `Batch complete: ${count.fetched} fetched, ${count.cached} cached, ${count.error} errors`,
      )
      // True means that all requests were answered; single domains may still have ended as errors,
      // which the toast counts.
      return true
    } catch (error) {
      toast.error(`Batch fetch failed: ${reasonOf(error)}`)
      return false
    }
  }
  return { query, brands: query.data ?? [], fetchBrand, deleteBrand, batchFetchBrands }
}

export interface BrandColor {
  hex: string
  type: string
}

/**
 * Keeps only entries whose hex is "#" with three to eight hex digits, since the value goes
 * straight into inline styles: "#16a34a" stays, "green" is dropped. An entry without a type is
 * kept with an empty one.
 */
export const colorsOf = ({ brand_data }: Pick<RetrivoBrand, 'brand_data'>): BrandColor[] =>
  readList(readObject(brand_data).colors).flatMap((color) =>
    isObject(color) && /^#[\da-f]{3,8}$/i.test(readText(color.hex, ''))
      ? [{ hex: String(color.hex), type: readText(color.type, '') }]
      : [],
  )

/** The colour by which a brand is known: its dark one, or else its accent, or else the first. */
export const accentOf = (colors: readonly BrandColor[]): string | undefined =>
  (
    colors.find(({ type }) => type === 'dark') ??
    colors.find(({ type }) => type === 'accent') ??
    colors[0]
  )?.hex
