import { useMemo } from 'react'
import { occurrencesBetween } from '#lib/booking/occurrences.ts'
import { type MeetingOccurrence, meetings } from '../records/meetings.ts'
import { type MeetingForm, rowOf } from './meetingForm.ts'

/** When the workspace's meetings take place between two moments, in order. */
export function useMeetings(workspaceId: string | undefined, from: number, until: number) {
  const { rows, query } = meetings.useList(workspaceId)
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

export const changeMeeting = (id: string, form: MeetingForm) =>
  meetings.update({ id, ...rowOf(form) })
