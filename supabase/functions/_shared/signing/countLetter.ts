import { asService } from '../clients.ts'
import { databaseRefusal } from '../databaseRefusal.ts'
import type { FunctionHost } from '../host.ts'
import { mailServer } from '../mail/smtp.ts'
import { Refusal } from '../reply.ts'

/**
 * Counts a letter that somebody has sent through us, and refuses when it is one too many for its sender or for
 * whoever gets it. Without a mail server nothing leaves the machine.
 */
export async function countLetter(host: FunctionHost, to: string, senderId: string | null) {
  if (!mailServer(host.env)) return
  const { error } = await asService(host).rpc('count_letter', {
    p_to: to,
    p_sender: senderId as string,
  })
  if (error) throw databaseRefusal(error)
}

/** Whether a letter has to wait, and can go out later. */
export const isThrottled = (error: unknown) => error instanceof Refusal && error.status === 429
