/*
 * Turns a user id into the replyTo part of a mail, by the email in that user's profile.
 */
import { readFilled } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import type { Mail } from './mail.ts'

/** Has answers to a letter go to whoever sent it. */
export async function replyToOf(
  host: FunctionHost,
  senderId: string | null | undefined,
): Promise<Pick<Mail, 'replyTo'>> {
  if (!senderId) return {}
  // maybeSingle lets a missing profile come as null, not as an error.
  const profile = dataOf(
    await asService(host).from('profiles').select('email').eq('user_id', senderId).maybeSingle(),
  )
  const replyTo = readFilled(profile?.email)
  return replyTo ? { replyTo } : {}
}
