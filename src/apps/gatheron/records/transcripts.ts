/*
 * Fetches a recording's transcript with its segments, starts transcription, and keeps the
 * highlights and summaries made from the text. Search and insights are worked out by database
 * functions. Highlights and summaries hang on the transcript's id, not the recording's, so the
 * transcript has to be read first. `saveSummary` marks the text as edited and passes two times: a
 * new one to store, and the one its editor started from.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { summaryLabel } from '#lib/recordings/summaryKinds.ts'

export type MeetingTranscript = Row<'gatheron_transcripts'>
export type TranscriptSegment = Pick<
  Row<'gatheron_segments'>,
  'id' | 'position' | 'speaker' | 'start_time' | 'end_time' | 'text' | 'confidence'
>
export type TranscriptHighlight = Row<'gatheron_highlights'>
export type TranscriptSummary = Row<'gatheron_summaries'>

/**
 * Just whether it is ready enters the key. Going from `transcribing` to `analyzing` keeps the
 * answer already held, while reaching `ready` makes another key and so another read.
 */
export const transcriptOf = (recordingId: string, status: string | undefined) =>
  tableQuery({
    // A recording that is written down anew has another text.
    key: ['gatheron-transcript', recordingId, status === 'ready'],
    tables: ['gatheron_transcripts'],
    read: async (
      signal,
    ): Promise<(MeetingTranscript & { segments: TranscriptSegment[] }) | null> => {
      const transcript = dataOf(
        await supabase
          .from('gatheron_transcripts')
          .select()
          .eq('recording_id', recordingId)
          .abortSignal(signal)
          .maybeSingle(),
      )
      // Null means that there is no transcript at all. One without any speech comes back with an
      // empty list of segments instead.
      if (!transcript) return null
      // A second read, as it needs the transcript's id. Ordering by position puts the speech in
      // sequence and gives the pages something steady to be cut by.
      const segments = await readAll((from, to) =>
        supabase
          .from('gatheron_segments')
          .select('id, position, speaker, start_time, end_time, text, confidence')
          .eq('transcript_id', transcript.id)
          .order('position')
          .range(from, to)
          .abortSignal(signal),
      )
      return { ...transcript, segments }
    },
  })

export const transcribe = (recordingId: string) =>
  write({
    run: () => callFunction('gatheron-transcribe', { recording_id: recordingId }),
    changes: ['gatheron_recordings', 'gatheron_transcripts', 'gatheron_action_items'],
    // The call may come back before the work is finished. With `is_ready` it tells the counts, and
    // missing speakers count as 0; without it, the text is still to come.
    success: ({ is_ready, segments_count, speakers }) =>
      is_ready
        ? `Transcription complete — ${segments_count} segments, ${speakers?.length ?? 0} speakers`
        : 'It is a long one: you hear as soon as it is written down.',
    failure: 'Transcription failed',
  })

export const highlights = defineRecords({
  table: 'gatheron_highlights',
  key: 'gatheron-highlights',
  scope: 'transcript_id',
  order: [['timestamp_start', 'asc']],
  messages: { added: 'Highlight created', removed: 'Highlight removed' },
})

/**
 * Newest first. `saveSummary` goes through these records, so its success is announced with the
 * `updated` message.
 */
export const summaries = defineRecords({
  table: 'gatheron_summaries',
  key: 'gatheron-summaries',
  scope: 'transcript_id',
  order: [['created_at', 'desc']],
  messages: { removed: 'Summary deleted', updated: 'Summary saved' },
})

/** In place of the summary as its editor found it: what a colleague has made of it since would be gone. */
export const saveSummary = (
  { id, updated_at }: Pick<TranscriptSummary, 'id' | 'updated_at'>,
  content: string,
) =>
  summaries.update(
    { id, content, is_edited: true, updated_at: new Date().toISOString() },
    { updated_at },
  )

export { summaryLabel }

export interface TranscriptSearchHit {
  recording_id: string
  recording_title: string
  recorded_at: string
  speaker: string
  start_time: number
  text: string
}

/**
 * A plain promise, not a table query, so no key or tables are declared for it. It asks for the
 * first 20 hits and no further page.
 */
export const searchTranscripts = (
  text: string,
  workspaceId: string,
): Promise<TranscriptSearchHit[]> =>
  callDatabase('gatheron_search_transcripts', {
    search_query: text,
    result_limit: 20,
    result_offset: 0,
    only_workspace: workspaceId,
  })

export interface Insights {
  recordings: number
  seconds: number
  /**
   * A mood may be missing altogether, so whoever reads this needs a fallback such as 0.
   */
  sentiment: Partial<Record<'positive' | 'neutral' | 'negative', number>>
  topics: { name: string; count: number }[]
  speakers: { name: string; seconds: number }[]
  weeks: { week: string; hours: number }[]
}

/**
 * The number of days is part of the key, so 7 days and 30 days are held side by side and don't
 * overwrite each other.
 */
export const insightsOf = (workspaceId: string | undefined, days: number) =>
  tableQuery({
    key: ['gatheron-insights', workspaceId ?? null, days],
    tables: ['gatheron_recordings', 'gatheron_transcripts'],
    enabled: Boolean(workspaceId),
    // The shape is asserted, not checked: if the function's result changes, `Insights` has to
    // change with it.
    read: async () =>
      (await callDatabase('gatheron_insights', {
        p_workspace_id: workspaceId ?? '',
        p_days: days,
      })) as unknown as Insights,
  })
