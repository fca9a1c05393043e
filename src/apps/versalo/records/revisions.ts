/*
 * Reads up to fifty revisions of a segment and turns them into entries for a list of activities.
 * The two steps are separate: the query gives plain rows, and the conversion needs only a few of
 * their fields and no database.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'

export type Revision = Row<'versalo_segment_revisions'>

/** What became of a translation, the latest first. `version` changes with the segment. */
export const revisionsOf = (segmentId: string, version: string) =>
  tableQuery({
    key: ['versalo-revisions', segmentId, version],
    tables: ['versalo_segments'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('versalo_segment_revisions')
          .select()
          .eq('segment_id', segmentId)
          .order('created_at', { ascending: false })
          .order('id')
          .limit(50)
          .abortSignal(signal),
      ) ?? [],
  })

export interface SegmentActivity {
  id: string
  action: 'edit' | 'mt' | 'propagate' | 'revert' | 'confirm' | 'lock'
  timestamp: string
  detail?: string
  user?: string
}

/**
 * Only the fields that the conversion uses, with `change_type` as any string, so that types
 * without an action of their own are allowed and fall back to the status.
 */
type Changed = Pick<
  Revision,
  'id' | 'previous_text' | 'new_text' | 'previous_status' | 'new_status' | 'created_at'
> & { change_type: string }

/**
 * Cuts a long text to its first 50 characters; an empty one says so instead of leaving bare
 * quotes.
 */
const quoted = (text: string) => `"${text.slice(0, 50) || '(empty)'}..."`

/**
 * How a change came about goes before its status: a propagated text that is confirmed too reads
 * `propagate`. Unlocking to a draft reads `edit`.
 */
function actionOf({ change_type, new_status }: Changed): SegmentActivity['action'] {
  if (change_type === 'mt' || change_type === 'propagate' || change_type === 'revert')
    return change_type
  return new_status === 'confirmed' ? 'confirm' : new_status === 'locked' ? 'lock' : 'edit'
}

export const revisionsToActivities = (revisions: readonly Changed[]): SegmentActivity[] =>
  revisions.map((revision) => {
    const {
      id,
      created_at: timestamp,
      previous_text,
      new_text,
      previous_status,
      new_status,
    } = revision
    // The text goes before the status: where both changed, only the words are shown. A change of
    // status alone reads "draft → confirmed", and with neither the field is left out.
    const detail =
      previous_text !== new_text
        ? `${quoted(previous_text)} → ${quoted(new_text)}`
        : previous_status !== new_status
          ? `${previous_status} → ${new_status}`
          : undefined
    return { id, action: actionOf(revision), timestamp, ...(detail && { detail }) }
  })
