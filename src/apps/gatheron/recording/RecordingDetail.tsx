import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, FileText, Share2, Trash2 } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { useSearchParams } from 'react-router'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { callFunction } from '#core/data/functions.ts'
import { refreshTables, tableQuery } from '#core/data/queries.ts'
import { s3Bucket } from '#core/files/s3Bucket.ts'
import { Button } from '#core/ui/Button.tsx'
import { chartColor } from '#core/ui/chartColor.ts'
import { copyText } from '#core/ui/copyText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { matchesSearch } from '#lib/text.ts'
import { RecordedItems } from '../actions/RecordedItems.tsx'
import { writeLength } from '../parts/length.ts'
import { RecordingStatus } from '../parts/RecordingStatus.tsx'
import { useGatheron } from '../parts/useGatheron.ts'
import { useSound } from '../parts/useSound.ts'
import {
  changeRecordings,
  deleteRecordings,
  isWorking,
  type MeetingRecording,
  recordingOf,
} from '../records/recordings.ts'
import {
  highlights,
  type TranscriptSegment,
  transcribe,
  transcriptOf,
} from '../records/transcripts.ts'
import { Highlights, usualColor } from './Highlights.tsx'
import { ShareDialog } from './ShareDialog.tsx'
import { SummaryPanel } from './SummaryPanel.tsx'
import { VirtualTranscript } from './VirtualTranscript.tsx'

/** One recording: heard, read, summed up and worked with. */
export function RecordingDetail({ id, onBack }: { id: string; onBack: () => void }) {
  const query = useQuery({
    ...recordingOf(id),
    refetchInterval: ({ state }) => (state.data && isWorking(state.data) ? 4000 : false),
  })
  return (
    <QueryView
      query={query}
      failure="This recording could not be loaded."
      isEmpty={(recording) => recording === null}
      empty={
        <EmptyState
          icon={FileText}
          title="This recording isn’t here"
          description="It was deleted, or whoever recorded it keeps it to themselves."
          actionLabel="Library"
          onAction={onBack}
        />
      }
    >
      {(recording) => recording && <ReadyRecording recording={recording} onBack={onBack} />}
    </QueryView>
  )
}

/** Signed for as long as somebody may listen. */
const soundOf = ({ workspace_id, file_url }: MeetingRecording) =>
  tableQuery({
    key: ['gatheron-sound', file_url],
    tables: [],
    staleTime: 5 * 3_600_000,
    read: async () => {
      const { data, error } = await s3Bucket('gatheron', workspace_id).createSignedUrl(
        file_url,
        6 * 3600,
      )
      if (error) throw error
      return data.signedUrl
    },
  })

function ReadyRecording({
  recording,
  onBack,
}: {
  recording: MeetingRecording
  onBack: () => void
}) {
  const { userId, canEdit, isAdmin } = useGatheron()
  const { moment } = useNotation()
  const [params] = useSearchParams()
  const player = useRef<HTMLAudioElement>(null)
  const [at, setAt] = useState(0)
  const [isSharing, setSharing] = useState(false)
  const address = useQuery(soundOf(recording))
  const { sound, seek, failure } = useSound(
    player,
    async () => (await address.refetch({ throwOnError: true })).data,
  )
  const title = useDraft(recording.title, (text) => {
    if (text.trim()) void changeRecordings([recording.id], { title: text.trim() })
  })
  const isMine = recording.created_by === userId
  const mayShare = isMine || (isAdmin && !recording.is_private)
  const start = Number(params.get('at')) || 0
  // Another sentence was found in the recording that is open.
  useEffect(() => {
    if (start > 0 && player.current?.readyState) player.current.currentTime = start
  }, [start])
  const remove = async () => {
    await deleteRecordings([recording.id])
    onBack()
  }
  return (
    <>
      <Toolbar>
        <IconButton icon={ArrowLeft} label="Back" onClick={onBack} />
        {canEdit ? (
          <Input
            aria-label="Title"
            dir="auto"
            maxLength={300}
            className="min-w-40 flex-1 border-transparent bg-transparent font-semibold text-base hover:border-input"
            {...title}
          />
        ) : (
          <h2 className="min-w-0 flex-1 truncate font-semibold text-base">{recording.title}</h2>
        )}
        <RecordingStatus status={recording.status} />
        {mayShare && (
          <>
            <Button variant="outline" onClick={() => setSharing(true)}>
              <Share2 aria-hidden /> Share
            </Button>
            <IconButton icon={Trash2} label="Delete" onClick={remove} />
          </>
        )}
      </Toolbar>
      <p className="text-muted-foreground">
        {moment(recording.recorded_at)}
        {recording.duration_seconds ? ` · ${writeLength(recording.duration_seconds)}` : ''}
      </p>
      {failure && <Notice tone="destructive">{failure}</Notice>}
      {address.error && !failure && (
        <Notice
          tone="destructive"
          title="It can’t be played"
          actions={
            <Button size="sm" variant="outline" onClick={() => address.refetch()}>
              Try again
            </Button>
          }
        >
          {address.error.message}
        </Notice>
      )}
      {address.data && (
        <audio
          ref={player}
          {...sound}
          controls
          preload="metadata"
          src={address.data}
          className="w-full shrink-0"
          onLoadedMetadata={({ currentTarget }) => {
            if (start > 0) currentTarget.currentTime = start
          }}
          onTimeUpdate={({ currentTarget }) => setAt(currentTarget.currentTime)}
        />
      )}
      <Words recording={recording} at={at} canEdit={canEdit} onSeek={seek} />
      {isSharing && <ShareDialog recording={recording} onClose={() => setSharing(false)} />}
    </>
  )
}

interface WordsProps {
  recording: MeetingRecording
  /** Where the player is, in seconds. */
  at: number
  canEdit: boolean
  onSeek: (seconds: number) => void
}

function Words({ recording, at, canEdit, onSeek }: WordsProps) {
  const query = useQuery(transcriptOf(recording.id, recording.status))
  const isBusy = isWorking(recording)
  const write = () => void transcribe(recording.id)
  return (
    <>
      {recording.problem && (
        <Notice
          tone="warning"
          title={query.data ? 'It could not be written down anew' : 'It isn’t written down'}
        >
          {recording.problem}
        </Notice>
      )}
      {isBusy && (
        <Notice>
          It is being written down. You can go on meanwhile, and hear when it is done.
        </Notice>
      )}
      <QueryView
        query={query}
        failure="The text could not be loaded."
        isEmpty={(transcript) => transcript === null}
        empty={
          isBusy ? undefined : (
            <EmptyState
              icon={FileText}
              title="Nothing is written down yet"
              description="Have it written down to search it, sum it up and see who promised what."
              {...(canEdit && { actionLabel: 'Write it down', onAction: write })}
            />
          )
        }
      >
        {(transcript) =>
          transcript && (
            <Tabs
              label="About this meeting"
              defaultValue="text"
              tabs={[
                { value: 'text', label: 'Transcript' },
                { value: 'summary', label: 'Summaries' },
                { value: 'tasks', label: 'Action items' },
                { value: 'highlights', label: 'Highlights' },
              ]}
              end={
                canEdit && (
                  <Button
                    variant="ghost"
                    size="sm"
                    className="ml-auto"
                    disabled={isBusy}
                    onClick={write}
                  >
                    Write down anew
                  </Button>
                )
              }
            >
              <TabPanel value="text" className="pt-3">
                <Transcript
                  transcriptId={transcript.id}
                  segments={transcript.segments}
                  at={at}
                  canEdit={canEdit}
                  onSeek={onSeek}
                />
              </TabPanel>
              <TabPanel value="summary" className="pt-3">
                <SummaryPanel transcriptId={transcript.id} canEdit={canEdit} />
              </TabPanel>
              <TabPanel value="tasks" className="pt-3">
                <RecordedItems recordingId={recording.id} />
              </TabPanel>
              <TabPanel value="highlights" className="pt-3">
                <Highlights transcriptId={transcript.id} canEdit={canEdit} onSeek={onSeek} />
              </TabPanel>
            </Tabs>
          )
        }
      </QueryView>
      {/* Nobody needs a service for speech to keep what was promised. */}
      {query.data === null && (
        <Section title="Action items">
          <RecordedItems recordingId={recording.id} />
        </Section>
      )}
    </>
  )
}

interface TranscriptProps {
  transcriptId: string
  segments: TranscriptSegment[]
  at: number
  canEdit: boolean
  onSeek: (seconds: number) => void
}

function Transcript({ transcriptId, segments, at, canEdit, onSeek }: TranscriptProps) {
  const [search, setSearch] = useState('')
  const [copied, setCopied] = useState<number>()
  const { rows: marked } = highlights.useList(transcriptId)
  const sought = search.trim()
  const shown = useMemo(
    () => (sought ? segments.filter(({ text }) => matchesSearch(sought, [text])) : segments),
    [segments, sought],
  )
  const colors = useMemo(
    () =>
      new Map(
        [...new Set(segments.map(({ speaker }) => speaker))].map((speaker, i) => [
          speaker,
          chartColor(i),
        ]),
      ),
    [segments],
  )
  // Players stop a hair before the moment that they were sent to.
  const playing =
    at > 0 ? segments.findLast(({ start_time }) => start_time <= at + 0.05)?.position : undefined
  const analysis = useAiCall(
    (_: undefined, signal) =>
      callFunction('gatheron-analyze', { transcript_id: transcriptId }, signal),
    ({ sentiment_count, topics_count }) => {
      toast.success(
        `Analysis complete: ${sentiment_count} sentiment segments, ${topics_count} topics detected`,
      )
      void refreshTables(['gatheron_transcripts'])
    },
  )
  const copy = async ({ text, position }: TranscriptSegment) => {
    if (!(await copyText(text))) return
    setCopied(position)
    setTimeout(() => setCopied(undefined), 2000)
  }
  if (segments.length === 0) {
    return (
      <p className="text-muted-foreground">
        No words were heard. Play it: the microphone may have been off, or the others in a headset.
      </p>
    )
  }
  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center gap-2">
        <SearchField
          label="Search in this text"
          value={search}
          onValueChange={setSearch}
          className="w-64"
        />
        {sought && <span className="text-muted-foreground">{shown.length} found</span>}
        {canEdit && (
          <AiButton
            call={analysis}
            variant="outline"
            className="ml-auto"
            onClick={() => analysis.run(undefined)}
          >
            Find moods and topics
          </AiButton>
        )}
      </div>
      <AiNotice call={analysis} />
      <VirtualTranscript
        segments={shown}
        searchQuery={search}
        speakerColors={colors}
        activePosition={playing}
        copiedPosition={copied}
        markOf={({ start_time, end_time }) => {
          const mark = marked.find(
            ({ timestamp_start, timestamp_end }) =>
              timestamp_start < end_time && timestamp_end > start_time,
          )
          return mark && (mark.color ?? usualColor)
        }}
        onSeek={onSeek}
        onCopy={copy}
        onHighlight={
          canEdit
            ? ({ start_time, end_time, text }) =>
                void highlights.add({
                  transcript_id: transcriptId,
                  timestamp_start: start_time,
                  timestamp_end: end_time,
                  label: text.slice(0, 300),
                })
            : undefined
        }
      />
    </div>
  )
}
