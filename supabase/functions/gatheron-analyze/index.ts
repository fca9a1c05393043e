import { z } from 'zod'
import type { Json } from '#lib/database.generated.ts'
import { askModel } from '../_shared/ai/askModel.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { openTranscript } from '../_shared/recordings/openTranscript.ts'
import { spokenRows } from '../_shared/recordings/transcribe.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ transcript_id: z.uuid() })

const Answer = z.object({
  moods: z
    .array(z.object({ index: z.int(), sentiment: z.enum(['positive', 'negative']) }))
    .describe('Only segments whose words are clearly positive or negative; all others are neutral'),
  topics: z.array(z.object({ topic: z.string().max(80), first: z.int(), last: z.int() })).max(20),
})

const atOnce = 300

/** Moods and topics of a meeting. They are read from the words alone, never from voices. */
export default async function analyze(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { transcript_id: id } = await readBody(request, body)
  const { payer } = await openTranscript(person, id)
  const rows = await spokenRows(host, id)
  if (rows.length === 0) throw new Refusal(422, 'no_text', 'Nothing was said that could be read.')
  const sentiment: { index: number; sentiment: string }[] = []
  const topics: { topic: string; start: number; end: number }[] = []
  for (let first = 0; first < rows.length; first += atOnce) {
    const part = rows.slice(first, first + atOnce)
    const found = await askModel(host, {
      payer,
      task: 'You read numbered segments of a meeting. Judge the mood of what is said by its words, and name the topics in the language of the meeting.',
      input: [part.map(({ position, text }) => `${position}: ${text}`).join('\n')],
      answer: Answer,
      signal: request.signal,
    })
    const moods = new Map(found.moods.map((mood) => [mood.index, mood.sentiment]))
    sentiment.push(
      ...part.map(({ position }) => ({
        index: position,
        sentiment: moods.get(position) ?? 'neutral',
      })),
    )
    const at = (position: number) =>
      rows[Math.min(Math.max(position, first), first + part.length - 1)]!
    topics.push(
      ...found.topics.map(({ topic, first: from, last }) => ({
        topic,
        start: at(from).start_time,
        end: at(last).end_time,
      })),
    )
  }
  dataOf(
    await asService(host).rpc('note_analysis', {
      p_transcript_id: id,
      p_sentiment: sentiment as unknown as Json,
      p_topics: topics as unknown as Json,
    }),
  )
  return reply({ sentiment_count: sentiment.length, topics_count: topics.length })
}
