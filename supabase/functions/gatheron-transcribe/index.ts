import { setTimeout as pause } from 'node:timers/promises'
import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { speechServiceOf } from '../_shared/recordings/speechService.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ recording_id: z.uuid() })

/** So long a call waits for the text. A longer recording goes on without anybody waiting. */
const longestWait = 45_000

/** Has a recording written down. */
export default async function transcribe(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { recording_id: id } = await readBody(request, body)
  const recording = dataOf(
    await person.db
      .from('gatheron_recordings')
      .select('id, workspace_id')
      .eq('id', id)
      .maybeSingle(),
  )
  if (!recording) throw new Refusal(404, 'not_found', 'This recording is gone.')
  await requireWorkspaceRole(person, recording.workspace_id, 'editor')
  // Said here, and not on the recording a moment later.
  await speechServiceOf(host)
  const db = asService(host)
  dataOf(await db.rpc('begin_transcript', { p_recording_id: id, p_user_id: person.user.id }))
  for (const end = Date.now() + longestWait; Date.now() < end && !request.signal.aborted; ) {
    await pause(700)
    const now = dataOf(
      await db.from('gatheron_recordings').select('status, problem').eq('id', id).maybeSingle(),
    )
    if (!now || now.status === 'failed') {
      throw new Refusal(422, 'failed', now?.problem ?? 'The recording is gone.')
    }
    if (now.status !== 'ready') continue
    const text = dataOf(
      await db.from('gatheron_transcripts').select('id, speakers').eq('recording_id', id).single(),
    )
    const { count } = await db
      .from('gatheron_segments')
      .select('id', { count: 'exact', head: true })
      .eq('transcript_id', text.id)
    return reply({ is_ready: true, segments_count: count ?? 0, speakers: text.speakers })
  }
  return reply({ is_ready: false, segments_count: 0, speakers: [] as string[] })
}
