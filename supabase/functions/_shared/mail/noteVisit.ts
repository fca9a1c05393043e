import { setTimeout as pause } from 'node:timers/promises'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'

/** After this long it shows whether a program opens the letter's other links, too. */
const aMoment = 1500

/** Programs say so in their name, or give an address where they explain themselves. Phones of one maker end alike. */
const isProgram = /(?<!cu)bot\b|crawl|spider|scan|\+https?:/i

/**
 * Counts a click once it is clear that a person made it: mail scanners open the links of letters as well, and would
 * be the best readers. Whoever clicked is on their way by then.
 */
export async function noteVisit(
  request: Request,
  host: FunctionHost,
  click: { id: string; url: string },
): Promise<void> {
  if (isProgram.test(request.headers.get('user-agent') ?? '')) return
  const db = asService(host)
  const isLook = request.method === 'HEAD'
  const visit = { p_letter_id: click.id, p_url: click.url, p_is_look: isLook }
  const p_visit_id = dataOf(await db.rpc('note_visit', visit))
  if (isLook) return
  const p_event = { at: new Date().toISOString(), event: 'clicked', ...click }
  host.finishLater(
    pause(aMoment).then(
      async () => void dataOf(await db.rpc('note_click', { p_visit_id, p_event })),
    ),
  )
}
