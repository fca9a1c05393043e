import { readFilled, readObject } from '#lib/read.ts'
import type { Mail } from './mail.ts'

type Ask = (name: 'check_mail' | 'note_mail', args: Record<string, unknown>) => Promise<unknown>

const reasons: Record<string, string> = {
  switched_off: 'Letters of this kind are switched off.',
  blocked: 'This address is on the block list.',
}

/**
 * Sends a letter as the mail settings of the console say, and writes down what became of it. False where nothing
 * went out: for want of a mail server, or because the settings are against it.
 */
export async function sendAsSet(
  mail: Mail,
  ask: Ask,
  send: (mail: Mail) => Promise<boolean>,
): Promise<boolean> {
  const { event = null, to, subject } = mail
  const note = (p_status: string, p_error?: string) =>
    ask('note_mail', {
      p_event: event,
      p_to: to,
      p_subject: subject,
      p_status,
      p_error: p_error ?? null,
    })
  const rules = readObject(await ask('check_mail', { p_to: to, p_event: event }))
  const refused = readFilled(rules.refused)
  if (refused) {
    await note('failed', reasons[refused])
    return false
  }
  try {
    const isSent = await send({
      ...mail,
      fromName: readFilled(rules.fromName) ?? mail.fromName,
      // Whoever had the letter sent reads the answer, before the house does.
      replyTo: mail.replyTo ?? readFilled(rules.replyTo),
    })
    await note(isSent ? 'delivered' : 'pending', isSent ? undefined : 'No mail server is set up.')
    return isSent
  } catch (error) {
    await note('failed', error instanceof Error ? error.message.slice(0, 300) : undefined)
    throw error
  }
}
