/*
 * Looks after the archives of sealed reconciliations: one handler checks a report, one starts a
 * sweep over a company, and one writes to the admins about an alert. What was already told is
 * stored on the alert, so a repeated call goes on with those who have no letter yet.
 */
import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { financeLink } from '../finance/financeLink.ts'
import { verifyReconciliation } from '../finance/verifyReconciliation.ts'
import type { FunctionHost } from '../host.ts'
import { countLetter } from '../mail/countLetter.ts'
import { letter } from '../mail/letter.ts'
import type { DueHandlers } from './handlers.ts'

export const reconciliationHandlers: DueHandlers = {
  'fiscora-reconciliation-archive': async (payload, host) => {
    const id = readText(readObject(payload).report_id, '')
    // May also repair the archive. When the repair fails, the error is thrown below, so the work
    // counts as failed and not as done.
    const check = await verifyReconciliation(host, id, { source: 'sweep', autoHeal: true })
    // A store that is down for a while is asked again later.
    if (check?.healError) throw new Error(check.healError)
  },
  'fiscora-reconciliation-sweep': async (payload, host) => {
    dataOf(
      await asService(host).rpc('ledgra_begin_archive_sweep', {
        p_company_id: readText(readObject(payload).company_id, ''),
      }),
    )
  },
  'fiscora-archive-alert': (payload, host) =>
    escalate(readText(readObject(payload).alert_id, ''), host),
}

/** Writes to a company's admins about tampering, and about anything else that nobody has seen to. */
async function escalate(id: string, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const alert = dataOf(
    await db
      .from('ledgra_archive_alerts')
      .select('*, company:ledgra_companies!inner(name, workspace_id)')
      .eq('id', id)
      .maybeSingle(),
  )
  // A critical alert is mailed whatever its status. Any other is mailed while it is still open, so
  // one that somebody has seen to in the meantime causes no letter.
  if (!alert || (alert.severity !== 'critical' && alert.status !== 'open')) return
  const admins = dataOf(await db.rpc('ledgra_admin_addresses', { p_company_id: alert.company_id }))
  // The addresses that earlier calls have written to; null means none so far.
  const told = alert.escalated_to ?? []
  // The list is filtered once, before the first letter, so adding to told inside the loop doesn't
  // change who is still to come.
  for (const to of admins.filter((address) => !told.includes(address))) {
    // Counted before it is sent, so a letter that then fails has been counted as well.
    await countLetter(host, {
      ...{ to, workspaceId: alert.company.workspace_id },
      about: `archive alert ${alert.id}`,
    })
    // The severity decides the wording, which serves as heading and, after the company's name, as
    // subject.
    const heading =
      alert.severity === 'critical'
        ? 'A sealed reconciliation was changed'
        : 'A sealed reconciliation needs a look'
    const isSent = await host.sendMail(
      letter({
        from: 'Fiscora',
        to,
        subject: `${alert.company.name}: ${heading}`.replace(/\s+/g, ' '),
        heading,
        paragraphs: [
          alert.message,
          alert.auto_heal_succeeded_at
            ? 'Its archive was made anew from the sealed lines.'
            : 'Nothing was repaired by itself. Look at it, and say how it was settled.',
        ],
        button: {
          label: 'Look at it',
          link: financeLink(host, alert.company_id, 'reconciliation/reports'),
        },
        note: `You get this because you are an admin of ${alert.company.name}.`,
      }),
    )
    // When nothing was sent, the address stays out of told, and the remaining ones aren't tried in
    // this call.
    if (!isSent) return
    told.push(to)
    // Kept after each letter: whoever has one gets no second when another address fails.
    dataOf(
      await db
        .from('ledgra_archive_alerts')
        .update({
          escalated_at: alert.escalated_at ?? new Date().toISOString(),
          escalated_to: told,
        })
        .eq('id', id),
    )
  }
}
