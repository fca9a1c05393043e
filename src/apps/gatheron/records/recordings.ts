/*
 * Holds the queries and changes for recordings and for what hangs on them: folders, tags, shares
 * and the figures of a workspace. Reads are described with `tableQuery`, which names the tables
 * they depend on; changes go through `write` or `changeMany` and name the tables they touch. A
 * table missing from either list would leave that link undeclared. Deleting and restoring are done
 * by database functions, and the message after a deletion offers to call the other one.
 */
import { useQuery } from '@tanstack/react-query'
import { changeMany } from '#core/data/changeMany.ts'
import { type Row, type RowChange, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { inParts } from '#core/data/inParts.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { toast } from '#core/ui/toast.tsx'
import { plural } from '#lib/text.ts'

export type MeetingRecording = Row<'gatheron_recordings'>
export type RecordingFolder = Row<'gatheron_folders'>
export type RecordingTag = Row<'gatheron_tags'>
export type RecordingTagLink = Pick<
  Row<'gatheron_recording_tags'>,
  'id' | 'recording_id' | 'tag_id'
>
export type RecordingShare = Row<'gatheron_shared_recordings'>

/**
 * The statuses during which a recording is still being worked on. `useRecordings` asks again for
 * as long as one of them is present, so a new status of that sort belongs here.
 */
const working = ['processing', 'transcribing', 'analyzing']
export const isWorking = ({ status }: Pick<MeetingRecording, 'status'>) => working.includes(status)

const recordingsOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['gatheron-recordings', workspaceId ?? null],
    tables: ['gatheron_recordings'],
    enabled: Boolean(workspaceId),
    // Archived recordings stay out. The pages are cut by `range`, so recordings made at the same
    // moment need the id to keep their order from one page to the next.
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .from('gatheron_recordings')
          .select()
          .match({ workspace_id: workspaceId ?? '', is_archived: false })
          .order('created_at', { ascending: false })
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

/** The workspace's recordings, the newest first. While one is being written down, its progress is followed. */
export function useRecordings(workspaceId: string | undefined) {
  const query = useQuery({
    ...recordingsOf(workspaceId),
    // Asks every 5 seconds while at least one loaded recording is in the works, and stops with the
    // first answer in which none is. Before any data has arrived there is nothing to follow, so it
    // is off.
    refetchInterval: ({ state }) => (state.data?.some(isWorking) ? 5000 : false),
  })
  useLiveRows(['gatheron_recordings'], 'workspace_id', workspaceId)
  return query
}

/**
 * Gives null, not an error, if there is no such recording or the reader may not see it. Unlike the
 * list, it doesn't leave out archived ones.
 */
export const recordingOf = (id: string | undefined) =>
  tableQuery({
    key: ['gatheron-recordings', 'one', id ?? null],
    tables: ['gatheron_recordings'],
    enabled: Boolean(id),
    read: async (signal) =>
      dataOf(
        await supabase
          .from('gatheron_recordings')
          .select()
          .eq('id', id ?? '')
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })

/**
 * Asks for the ids back because an update that row rules hold off isn't an error: it just touches
 * fewer rows. Counting the ids is how that shows.
 */
const changeRows = (ids: string[], change: RowChange<'gatheron_recordings'>) =>
  supabase.from('gatheron_recordings').update(change).in('id', ids).select('id')

export const changeRecordings = (
  ids: readonly string[],
  change: RowChange<'gatheron_recordings'>,
) =>
  write({
    run: async () => {
      // With 3 ids asked and 2 returned, this throws. The check comes after the updates, so the 2
      // keep their change. The ids should be distinct, as one that stands twice in a part comes
      // back once and makes the count fall short.
      const changed = await inParts(ids, (part) => changeRows(part, change))
      if (changed.length < ids.length) throw new Error('You may not change all of these.')
    },
    changes: ['gatheron_recordings'],
  })

/**
 * A `folder_id` of null takes the recordings out of their folder.
 */
export const moveRecordings = (chosen: readonly MeetingRecording[], folder_id: string | null) =>
  changeMany({
    items: chosen,
    noun: 'recording',
    done: 'moved',
    nameOf: ({ title }) => title,
    ask: (ids) => changeRows(ids, { folder_id }),
    changes: ['gatheron_recordings'],
  })

/** What was deleted in the last day, and can still be brought back. */
export const deletedRecordings = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['gatheron-deleted', workspaceId ?? null],
    tables: ['gatheron_recordings'],
    enabled: Boolean(workspaceId),
    read: () => callDatabase('deleted_recordings', { p_workspace_id: workspaceId ?? '' }),
  })

/**
 * Action items are listed through their recordings, so both tables count as changed when
 * recordings come back.
 */
export const restoreRecordings = (ids: readonly string[]) =>
  write({
    run: () => callDatabase('restore_recordings', { p_ids: [...ids] }),
    changes: ['gatheron_recordings', 'gatheron_action_items'],
  })

/** Gone for everybody at once. For a day it can be taken back. */
export async function deleteRecordings(ids: readonly string[]): Promise<void> {
  const count = await write({
    run: async () => {
      // Only a count of 0 is treated as a refusal. If some of several were deleted, it goes on and
      // the message gives the real number.
      const gone = await callDatabase('delete_recordings', { p_ids: [...ids] })
      if (gone === 0) throw new Error('Only whoever recorded this, or an admin, can delete it.')
      return gone
    },
    changes: ['gatheron_recordings', 'gatheron_action_items'],
    failure: 'Nothing was deleted',
  })
  // The wording follows how many were asked for, the number how many went: 5 asked and 3 gone
  // speaks of 3.
  toast.success(ids.length === 1 ? 'Recording deleted' : `${plural(count, 'recording')} deleted`, {
    description: 'Gone for good in a day. Until then, the library brings it back.',
    action: {
      label: 'Undo',
      // Sends all the ids that were asked for, not just those that were deleted.
      onClick: () => void restoreRecordings(ids),
    },
  })
}

/**
 * Recordings point to their folder through `folder_id`, which is why their table is named as
 * changing along with it.
 */
export const folders = defineRecords({
  table: 'gatheron_folders',
  key: 'gatheron-folders',
  scope: 'workspace_id',
  order: [['name', 'asc']],
  alsoChanges: ['gatheron_recordings'],
  messages: { added: 'Folder created', removed: 'Folder deleted' },
})

export const tags = defineRecords({
  table: 'gatheron_tags',
  key: 'gatheron-tags',
  scope: 'workspace_id',
  order: [['name', 'asc']],
  alsoChanges: ['gatheron_recording_tags'],
  messages: { added: 'Tag created' },
})

/** Which recordings carry which tags, in a workspace. */
export const recordingTags = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['gatheron-recording-tags', workspaceId ?? null],
    tables: ['gatheron_recording_tags', 'gatheron_recordings'],
    enabled: Boolean(workspaceId),
    // The recording is joined just to filter by workspace; `RecordingTagLink` leaves it out of
    // what callers see.
    read: (signal): Promise<RecordingTagLink[]> =>
      readAll((from, to) =>
        supabase
          .from('gatheron_recording_tags')
          .select('id, recording_id, tag_id, recording:gatheron_recordings!inner(workspace_id)')
          .eq('recording.workspace_id', workspaceId ?? '')
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

/**
 * `isCarried` is how things stand now, not what is wanted: true removes the tag, false adds it.
 */
export const toggleRecordingTag = (recordingId: string, tagId: string, isCarried: boolean) =>
  write({
    run: async () => {
      const link = { recording_id: recordingId, tag_id: tagId }
      const rows = supabase.from('gatheron_recording_tags')
      // `await` covers the whole chain, `select` included, so both branches end in the same kind
      // of answer for `dataOf` to check.
      dataOf(await (isCarried ? rows.delete().match(link) : rows.insert(link)).select('id'))
    },
    changes: ['gatheron_recording_tags'],
  })

/**
 * Updating and removing announce the same thing, so an update made through here for another
 * purpose would also say that the share ended.
 */
export const shares = defineRecords({
  table: 'gatheron_shared_recordings',
  key: 'gatheron-shares',
  scope: 'recording_id',
  order: [['created_at', 'asc']],
  messages: { updated: 'Share ended', removed: 'Share ended' },
})

export interface GatheronStats {
  meetingsThisWeek: number
  seconds: number
  totalRecordings: number
  actionItemsPending: number
}

/** The week begins on Sunday, by the reader's clock. */
export function weekStart(now = new Date()): Date {
  // A copy, because the setters below change the date in place and the caller's must stay as it
  // is.
  const start = new Date(now)
  start.setHours(0, 0, 0, 0)
  // `getDay` is 0 on Sunday, so a Sunday stays put. Wednesday the 2nd gives 2 - 3 = -1, which
  // `setDate` carries back into the month before: the 30th, if that month has 31 days.
  start.setDate(start.getDate() - start.getDay())
  return start
}

export const gatheronStats = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['gatheron-stats', workspaceId ?? null],
    tables: ['gatheron_recordings', 'gatheron_action_items'],
    enabled: Boolean(workspaceId),
    // The week's start is sent as an exact moment, so the reader's own midnight counts and not the
    // server's. The cast isn't checked at run time; `GatheronStats` has to match what the function
    // returns.
    read: async () =>
      (await callDatabase('gatheron_stats', {
        p_workspace_id: workspaceId ?? '',
        p_week_start: weekStart().toISOString(),
      })) as unknown as GatheronStats,
  })
