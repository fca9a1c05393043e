import { z } from 'zod'
import type { Json } from '#lib/database.generated.ts'
import { readObject, readText } from '#lib/read.ts'
import { askModel } from '../ai/askModel.ts'
import { modelsOf } from '../ai/models.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { objectStoreOf } from '../files/objectStoreOf.ts'
import { presign } from '../files/presign.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { nextPiece, openAudio } from './cutAudio.ts'
import { recognise, speechServiceOf } from './speechService.ts'

/** Then the next run goes on, so that nobody else's work waits for three hours of talk. */
const longestRun = 60_000

/**
 * Writes a recording down, piece by piece. Each piece is kept as soon as it is there: what breaks off goes on, and nothing
 * is paid twice. What can't succeed ends here, with its reason on the recording.
 */
export async function transcribe(payload: unknown, host: FunctionHost): Promise<void> {
  const { recording_id, user_id } = readObject(payload)
  const db = asService(host)
  const recording = dataOf(
    await db
      .from('gatheron_recordings')
      .select()
      .eq('id', readText(recording_id, ''))
      .is('deleted_at', null)
      .maybeSingle(),
  )
  if (!recording || !['processing', 'transcribing'].includes(recording.status)) return
  const payer = {
    userId: readText(user_id, ''),
    workspaceId: recording.workspace_id,
    app: 'meet' as const,
  }
  const settle = async (p_status: string, p_problem?: string) =>
    dataOf(
      await db.rpc('settle_recording', {
        p_id: recording.id,
        p_status,
        ...(p_problem && { p_problem }),
      }),
    )
  try {
    const service = await speechServiceOf(host)
    const path = `${recording.workspace_id}/gatheron/${recording.file_url}`
    const url = presign(objectStoreOf(host), { method: 'GET', path, expiresIn: 3600 })
    const { track, seconds, input } = await openAudio(host, url)
    const begun = Date.now()
    let from = dataOf(await db.rpc('spoken_until', { p_recording_id: recording.id }))
    let language = ''
    const length = service.knowsTimes ? { least: 420, most: 600 } : { least: 15, most: 35 }
    for (;;) {
      const piece = await nextPiece(track, from, length)
      if (!piece) break
      const spoken = await recognise(host, service, payer, {
        ...piece,
        seconds: piece.end - piece.start,
      })
      language = spoken.language ?? language
      const segments = spoken.segments.map((segment) => ({
        ...segment,
        ...(segment.speaker && { speaker: speakerIn(segment.speaker, piece.start) }),
        start: round(segment.start + piece.start),
        end: round(segment.end + piece.start),
      }))
      from = piece.end
      dataOf(
        await db.rpc('note_spoken', {
          p_recording_id: recording.id,
          p_segments: segments as unknown as Json,
          p_until: from,
          p_duration: seconds,
        }),
      )
      if (Date.now() - begun > longestRun) {
        dataOf(
          await db.rpc('schedule_work', {
            p_kind: 'gatheron-transcribe',
            p_payload: payload as Json,
          }),
        )
        return
      }
    }
    input.dispose()
    const transcript = dataOf(
      await db.rpc('end_transcript', {
        p_recording_id: recording.id,
        p_language: language || 'und',
      }),
    )
    await findTasks(
      host,
      { id: recording.id, recorded_at: recording.recorded_at },
      transcript,
      payer,
    )
    await settle('ready')
  } catch (error) {
    const isFinal =
      error instanceof Refusal && ([402, 422].includes(error.status) || error.code === 'not_set_up')
    if (!isFinal) throw error
    await settle('failed', error.message)
  }
}

/**
 * Services that tell voices apart begin anew with each piece: their "A" of the next one may be somebody else, to whom nobody's
 * promises may be put down. A name is the same person throughout.
 */
export const speakerIn = (label: string, from: number): string =>
  from > 0 && /^((speaker|spk)[ _-]*)?([a-z]|\d+)$/i.test(label)
    ? `${label} (from ${clock(from)})`
    : label

const round = (seconds: number) => Math.round(seconds * 100) / 100

const Tasks = z.object({
  tasks: z
    .array(
      z.object({
        text: z
          .string()
          .describe('What is to be done, in one sentence, in the language of the meeting'),
        assignee: z.string().nullish().describe('Who promised it, only if that was said'),
        due: z.iso.date().nullish().describe('Only if a day was said'),
        priority: z.enum(['low', 'medium', 'high', 'urgent']).default('medium'),
      }),
    )
    .max(100),
})

/** Who promised what. Without a model the text stands alone. */
async function findTasks(
  host: FunctionHost,
  recording: { id: string; recorded_at: string },
  transcriptId: string,
  payer: Parameters<typeof recognise>[2],
): Promise<void> {
  if ((await modelsOf(host, 'meet')).length === 0) return
  const text = await spokenText(host, transcriptId)
  if (!text.trim()) return
  try {
    const { tasks } = await askModel(host, {
      payer,
      task: `You read the text of a meeting that took place on ${recording.recorded_at.slice(0, 10)}. List what somebody promised or was asked to do, and nothing else.`,
      input: [text],
      answer: Tasks,
      signal: AbortSignal.timeout(180_000),
    })
    dataOf(
      await asService(host).rpc('note_action_items', {
        p_recording_id: recording.id,
        p_items: tasks as unknown as Json,
      }),
    )
  } catch (error) {
    // The text is there, and worth more than its tasks.
    console.error('The tasks of a meeting could not be found:', error)
  }
}

export interface SpokenRow {
  position: number
  speaker: string
  start_time: number
  end_time: number
  text: string
}

export async function spokenRows(host: FunctionHost, transcriptId: string): Promise<SpokenRow[]> {
  const rows: SpokenRow[] = []
  for (;;) {
    const page = dataOf(
      await asService(host)
        .from('gatheron_segments')
        .select('position, speaker, start_time, end_time, text')
        .eq('transcript_id', transcriptId)
        .order('position')
        .range(rows.length, rows.length + 999),
    )
    rows.push(...page)
    if (page.length < 1000) return rows
  }
}

export const clock = (seconds: number): string =>
  new Date(Math.floor(seconds) * 1000).toISOString().slice(11, 19)

export async function spokenText(host: FunctionHost, transcriptId: string): Promise<string> {
  const rows = await spokenRows(host, transcriptId)
  return rows
    .map(
      ({ speaker, start_time, text }) =>
        `[${clock(start_time)}] ${speaker ? `${speaker}: ` : ''}${text}`,
    )
    .join('\n')
}
