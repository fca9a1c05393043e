import { type Json, type Row, supabase } from '#core/data/client.ts'
import { BackendError, toBackendError } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { type NewPosting, postingsOf } from '#lib/grants/postings.ts'
import { postingChanges } from '#lib/ledger/postingChanges.ts'
import { readObject } from '#lib/read.ts'
import type { StatusWords } from '../parts/StoredStatus.tsx'
import type { EquityCompany } from '../records/companies.ts'

export type JournalPosting = Row<'sharewick_journal_postings'>

export const postingStatuses: StatusWords = {
  pending: { label: 'Pending', tone: 'warning' },
  posted: { label: 'Posted', tone: 'success' },
  failed: { label: 'Failed', tone: 'destructive' },
}

const postingRecords = defineRecords({
  table: 'sharewick_journal_postings',
  key: 'sharewick-journal-postings',
  scope: 'sharewick_company_id',
  order: [
    ['period_year', 'desc'],
    ['period_month', 'desc'],
    ['created_at', 'desc'],
  ],
})

/** In step with everyone who queues, so that no month is queued twice. */
export function useJournalPostings(companyId: string) {
  const { rows: postings, ...list } = postingRecords.useList(companyId)
  return { postings, ...list }
}

/**
 * Puts postings in the queue, all or none, for the finance company that this one is linked to.
 * Each says how many `known` ones its month has, and is refused when others were queued since.
 * Silent where they are posted at once.
 */
export const queueSbcPostings = (
  company: EquityCompany,
  postings: readonly NewPosting[],
  known: readonly JournalPosting[],
  { isSilent = false } = {},
) =>
  write<JournalPosting[]>({
    run: async () => {
      const rows = postings.map(({ payload, ...posting }) => ({
        ...posting,
        payload: { ...readObject(payload), earlier: postingsOf(posting, known).length } as Json,
        workspace_id: company.workspace_id,
        sharewick_company_id: company.id,
        ledgra_company_id: company.ledgra_company_id,
      }))
      const { data, error } = await supabase
        .from('sharewick_journal_postings')
        .insert(rows)
        .select()
      if (error) throw asQueuedMeanwhile(toBackendError(error))
      return data
    },
    changes: ['sharewick_journal_postings'],
    ...(!isSilent && {
      success: postings.length === 1 ? 'SBC posting queued' : `${postings.length} postings queued`,
    }),
  })

const asQueuedMeanwhile = (error: BackendError) =>
  error.kind === 'conflict'
    ? new BackendError(
        'conflict',
        'Something was queued for the same month just now. See what is left of it.',
        { cause: error },
      )
    : error

const changes = ['sharewick_journal_postings', ...postingChanges] as const

/** Writes queued postings into the books, one after the other. What was refused stays queued with the reason. */
export const postToBooks = (postings: readonly Pick<JournalPosting, 'id'>[]) =>
  write<void>({
    run: async () => {
      const refusals: string[] = []
      for (const { id } of postings) {
        const [posting] = await callDatabase('sharewick_post_expense', { p_posting_id: id })
        if (posting?.status !== 'posted') refusals.push(posting?.error_message ?? '')
      }
      if (refusals.length > 0) throw new BackendError('conflict', [...new Set(refusals)].join(' '))
    },
    changes,
    success: postings.length === 1 ? 'Posted to Fiscora' : `${postings.length} postings posted`,
    failure: postings.length === 1 ? 'Not posted' : 'Not everything was posted',
  })

/** Takes a posted expense back with the opposite entry, in the same month while that is open. */
export const reversePosting = ({ id }: JournalPosting, reason: string) =>
  write({
    run: () =>
      callDatabase('sharewick_post_expense', { p_posting_id: id, p_reverse_reason: reason }),
    changes,
    success: 'Posting reversed',
  })
