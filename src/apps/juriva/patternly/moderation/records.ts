/*
 * Holds the queries and writes behind the publish queue and the abuse reports. Queries declare the
 * tables they depend on and writes declare the tables they change, and these names must agree for
 * a list to follow a decision. Decisions go through database functions and not through direct
 * updates.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

export const pendingRequests = tableQuery<Row<'patternly_publish_requests'>[]>({
  key: ['patternly-pending-publish-requests'],
  tables: ['patternly_publish_requests'],
  // The id settles the order of requests with the same created_at, so the list does not shuffle
  // between reads. When more than 200 wait, the later ones move up as earlier ones are decided.
  read: async () =>
    dataOf(
      await supabase
        .from('patternly_publish_requests')
        .select()
        .eq('status', 'pending')
        .order('created_at')
        .order('id')
        .limit(200),
    ) ?? [],
})

/** The text that was submitted, whatever its template says by now. */
export const submittedText = (templateId: string, requestId: string) =>
  tableQuery({
    key: ['patternly-submitted-text', templateId, requestId],
    tables: [],
    // With no tables declared above, no write names this text as changed, which suits a submission
    // that stays as it was.
    read: () => callDatabase('read_patternly_request', { p_id: requestId }),
  })

/**
 * The parameters bear the argument names of the database function, so they can be passed on in
 * shorthand. Approving can touch the listing and the template as well as the request, hence three
 * tables for either decision.
 */
export const decideRequest = (p_id: string, p_decision: 'approved' | 'rejected', p_notes: string) =>
  write({
    run: () => callDatabase('decide_patternly_request', { p_id, p_decision, p_notes }),
    changes: ['patternly_publish_requests', 'patternly_listings', 'patternly_templates'],
    success: p_decision === 'approved' ? 'Template approved' : 'Submission rejected',
    failure: 'Failed to record decision',
  })

/**
 * A report's row with three more fields that the database function must deliver.
 */
export interface AbuseReport extends Row<'patternly_abuse_reports'> {
  title: string
  publisher: string
  /** Whether it is still in the marketplace. */
  is_listed: boolean
}

/**
 * Depends on the listings too, because is_listed can change without any change to a report. That
 * is why decideRequest, which names the listings, also concerns this query.
 */
export const abuseReports = tableQuery<AbuseReport[]>({
  key: ['patternly-abuse-reports'],
  tables: ['patternly_abuse_reports', 'patternly_listings'],
  // The cast is not checked at run time: a change to what the function returns must be repeated in
  // AbuseReport by hand.
  read: async () => (await callDatabase('patternly_reports', {})) as unknown as AbuseReport[],
})

/**
 * Also opens a report again: the status “open” does that, and any other one is announced as an
 * answer.
 */
export const resolveReport = (p_id: string, p_status: string, p_notes: string) =>
  write({
    run: () => callDatabase('resolve_patternly_report', { p_id, p_status, p_notes }),
    changes: ['patternly_abuse_reports'],
    success: p_status === 'open' ? 'Report opened again' : 'Report answered',
  })
