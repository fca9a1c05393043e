import { dataOf } from '../dataOf.ts'
import { Refusal } from '../reply.ts'
import { requireWorkspaceRole } from '../rights/access.ts'
import type { Caller } from '../rights/caller.ts'

/** A transcript that the caller may work with, and who pays for it. */
export async function openTranscript(person: Caller, id: string) {
  const found = dataOf(
    await person.db
      .from('gatheron_transcripts')
      .select('id, recording:gatheron_recordings!inner(id, title, workspace_id, recorded_at)')
      .eq('id', id)
      .maybeSingle(),
  )
  if (!found) throw new Refusal(404, 'not_found', 'This text is gone.')
  const { recording } = found
  await requireWorkspaceRole(person, recording.workspace_id, 'editor')
  const payer = {
    userId: person.user.id,
    workspaceId: recording.workspace_id,
    app: 'meet' as const,
  }
  return { recording, payer }
}
