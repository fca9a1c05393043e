import { z } from 'zod'
import { type SummaryKind, summaryKinds } from '#lib/recordings/summaryKinds.ts'
import { askModel } from '../_shared/ai/askModel.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { openTranscript } from '../_shared/recordings/openTranscript.ts'
import { spokenText } from '../_shared/recordings/transcribe.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const kinds = Object.keys(summaryKinds) as [SummaryKind, ...SummaryKind[]]

export const body = z.object({
  transcript_id: z.uuid(),
  summary_type: z.enum(kinds),
  custom_instructions: z.string().max(2000).nullish(),
})

/** Sums a meeting up. Earlier summaries stay, with what people have changed in them. */
export default async function summarize(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const asked = await readBody(request, body)
  const { recording, payer } = await openTranscript(person, asked.transcript_id)
  const text = await spokenText(host, asked.transcript_id)
  if (!text.trim()) throw new Refusal(422, 'no_text', 'Nothing was said that could be summed up.')
  const { task } = summaryKinds[asked.summary_type]
  const wish = asked.custom_instructions?.trim()
  const { summary } = await askModel(host, {
    payer,
    task: `You read the text of the meeting “${recording.title}” of ${recording.recorded_at.slice(0, 10)}. ${task} Use its language and only what was said.${wish ? ` Also mind this wish: ${wish}` : ''}`,
    input: [text],
    answer: z.object({
      summary: z.string().min(1).describe('Plain text; lines that begin with "- " are points'),
    }),
    signal: request.signal,
  })
  const row = dataOf(
    await asService(host)
      .from('gatheron_summaries')
      .insert({
        transcript_id: asked.transcript_id,
        summary_type: asked.summary_type,
        content: summary,
      })
      .select()
      .single(),
  )
  return reply({ summary: row })
}
