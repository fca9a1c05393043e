import { z } from 'zod'
import { readFilled, readText } from '#lib/read.ts'
import { buildStatementPaper, readStatementSource } from '#lib/trade/papers/buildStatementPaper.ts'
import { languageOf, paperFormats } from '#lib/trade/papers/buildTradePaper.ts'
import { drawTradePaper } from '#lib/trade/papers/drawTradePaper.ts'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { letterLook } from '../_shared/finance/mailInvoice.ts'
import { paperLogo } from '../_shared/finance/tradePaper.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { countLetter } from '../_shared/mail/countLetter.ts'
import { letter } from '../_shared/mail/letter.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const day = z.iso.date()
export const body = z.object({
  companyId: z.uuid(),
  contactId: z.uuid(),
  periodStart: day,
  periodEnd: day,
  /** Brings this one up to date, instead of making a new one. */
  statementId: z.uuid().optional(),
  autoSend: z.boolean().optional(),
  message: z.string().trim().max(5000).optional(),
})

/** Works out a customer's statements and, where it is asked to, mails them as PDF. */
export default async function generate(request: Request, host: FunctionHost) {
  const { db, user } = await caller(request, host)
  const asked = await readBody(request, body)
  const { data: ids, error } = await db.rpc('ledgra_make_statements', {
    p_company_id: asked.companyId,
    p_contact_id: asked.contactId,
    p_from: asked.periodStart,
    p_to: asked.periodEnd,
    ...(asked.message && { p_message: asked.message }),
    ...(asked.statementId && { p_id: asked.statementId }),
  })
  if (error) throw databaseRefusal(error)
  if (!asked.autoSend) return reply({ ids })
  return reply({ ids, email: await mailStatements(host, ids, user.id) })
}

async function mailStatements(host: FunctionHost, ids: string[], senderId: string) {
  const db = asService(host)
  let isSent = true
  for (const id of ids) {
    const data = dataOf(await db.rpc('ledgra_statement', { p_id: id }))
    const source = readStatementSource(data)
    const to = readFilled(source.contact?.email)
    if (!to) return { sent: false, reason: 'no_email' }
    await countLetter(host, {
      ...{ to, senderId, workspaceId: readText(source.company.workspace_id, '') },
      about: `statement ${id}`,
    })
    const paper = buildStatementPaper(source, await paperLogo(host, source))
    const { bytes } = await drawTradePaper(paper)
    const look = letterLook(source)
    const { money, day } = paperFormats(source.company.settings, languageOf(source))
    const { statement } = source
    const closing = money(statement.closing_balance, readText(statement.currency, 'USD'))
    const sent = await host.sendMail({
      ...letter({
        to,
        subject: `Your statement from ${look.company}`,
        heading: 'Statement of account',
        paragraphs: [
          ...(readFilled(statement.message) ? [String(statement.message)] : []),
          `From ${day(statement.period_start)} to ${day(statement.period_end)}. The balance is ${closing}.`,
          'Every invoice and payment is in the attached file.',
        ],
        look,
      }),
      attachments: [
        {
          filename: `${paper.number || 'statement'}.pdf`,
          contentType: 'application/pdf',
          content: Buffer.from(bytes).toString('base64'),
          encoding: 'base64',
        },
      ],
    })
    // The next one is written all the same: it lies beside this one, for whoever sends them by hand.
    if (sent) dataOf(await db.rpc('ledgra_mark_statement_sent', { p_id: id }))
    else isSent = false
  }
  return isSent ? { sent: true } : { sent: false, reason: 'not_set_up' }
}
