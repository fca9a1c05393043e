import { asService } from '../clients.ts'
import { databaseRefusal } from '../databaseRefusal.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { mailServer } from './smtp.ts'

interface CountedLetter {
  to: string
  senderId?: string | null
  /** The workspace that writes. */
  workspaceId?: string | null
  /** The record that it writes about, as in "invoice 1f…". Without one it is a letter to a stranger. */
  about?: string
}

/**
 * Counts a letter that somebody has sent through us, and refuses when it is one too many. Without a mail server
 * nothing leaves the machine.
 */
export async function countLetter(host: FunctionHost, letter: CountedLetter): Promise<void> {
  if (!mailServer(host.env)) return
  const { error } = await asService(host).rpc('count_letter', {
    p_to: letter.to,
    p_sender: (letter.senderId ?? null) as string,
    ...(letter.workspaceId && { p_workspace_id: letter.workspaceId }),
    ...(letter.about && { p_about: letter.about }),
  })
  if (error) throw databaseRefusal(error)
}

/** Whether a letter waits for others of its sender, and not because its reader has had enough. */
export const isSenderBusy = (error: unknown) =>
  error instanceof Refusal && error.code === 'sender_busy'

/** Whether a letter has to wait, and can go out later. */
export const isThrottled = (error: unknown) => error instanceof Refusal && error.status === 429
