import type { Segment } from '../records/segments.ts'
import { isChecked, type ReturnedMatch, statusOfState } from './returnedFile.ts'

/** XML knows one end of a line. What came with another one comes back as the same text. */
const inOwnLines = (text: string) => text.replace(/\r\n?/g, '\n')

/** What of a returned file is taken, and what was written here since it went out and stays. */
export function returnedChanges(
  matched: readonly ReturnedMatch[],
  segments: readonly Segment[],
  exportedAt: string | undefined,
) {
  const byId = new Map(segments.map((segment) => [segment.id, segment]))
  const changed = new Map<string, Partial<Segment>>()
  let stays = 0
  for (const { segmentId, targetText, state, note } of matched) {
    const segment = byId.get(segmentId)!
    const isSame = inOwnLines(targetText) === inOwnLines(segment.target_text)
    const told: Partial<Segment> = {
      ...(note && note !== segment.notes && { notes: note }),
      // A proposal that went out and was found right.
      ...(isSame && segment.status === 'draft' && isChecked(state) && { status: 'translated' }),
    }
    if (!targetText.trim() || (isSame && Object.keys(told).length === 0)) continue
    const isNewer =
      exportedAt !== undefined &&
      segment.target_text !== '' &&
      Date.parse(segment.updated_at) > Date.parse(exportedAt)
    if (segment.status === 'locked' || isNewer) stays += 1
    else if (isSame) changed.set(segmentId, told)
    else {
      changed.set(segmentId, {
        target_text: targetText,
        status: statusOfState(state),
        match_percent: 0,
        revision_type: 'edit',
        ...told,
      })
    }
  }
  return { changed, stays }
}
