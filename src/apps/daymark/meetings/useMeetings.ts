/*
 * Lists, plans, changes and deletes the meetings of a workspace. The hook expands stored meetings
 * into the occurrences of a span, while the functions turn a form into a row through `rowOf` or
 * `changesIn` and hand it to `meetings`. They do not check the form, so it must have passed
 * `mistakesIn` before.
 */
import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { occurrencesBetween } from '#lib/booking/occurrences.ts'
import { type MeetingOccurrence, meetings } from '../records/meetings.ts'
import { changesIn, type MeetingForm, rowOf } from './meetingForm.ts'

/** When the workspace's meetings take place between two moments, in order. */
export function useMeetings(workspaceId: string | undefined, from: number, until: number) {
  const { rows, query } = meetings.useList(workspaceId)
  // Expanded again only when the rows or the bounds change, so callers should keep the bounds
  // steady between renders.
  const occurrences = useMemo(
    () =>
      rows
        .flatMap((meeting): MeetingOccurrence[] => occurrencesBetween(meeting, from, until))
        .sort((a, b) => a.occurrenceDate.getTime() - b.occurrenceDate.getTime()),
    [rows, from, until],
  )
  return { meetings: rows, occurrences, query }
}

export const planMeeting = (workspaceId: string, form: MeetingForm) =>
  meetings.add({ ...rowOf(form), workspace_id: workspaceId })

/** Changes a meeting, of which one time was shown; a series as a whole. */
export async function changeMeeting(id: string, form: MeetingForm, shown: MeetingOccurrence) {
  // Read afresh and not taken from `shown`, so that a colleague's edits since are seen.
  // `maybeSingle` gives null for a missing row, which leads to the message below.
  const found = await supabase.from('workspace_meetings').select().eq('id', id).maybeSingle()
  const stored = dataOf(found)
  if (!stored) throw new Error('Somebody has deleted this meeting.')
  const changed = changesIn(stored, shown, form)
  // An untouched form writes nothing.
  if (changed) await meetings.update({ id, ...changed })
}

export async function removeMeeting(id: string) {
  const agreed = await confirm({
    title: 'Delete this meeting?',
    description: 'With a series, all of its meetings go. Recordings stay.',
    confirmLabel: 'Delete',
    destructive: true,
  })
  if (agreed) await meetings.remove(id)
  // Tells the caller whether the deletion was agreed to.
  return agreed
}
