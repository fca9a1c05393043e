import { readNotation, writeDayAs } from '#lib/notation.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { runDealRule } from '../deals/runDealRule.ts'
import { fetchRatesOf } from '../finance/exchangeRates.ts'
import type { FunctionHost } from '../host.ts'
import { letter } from '../mail/letter.ts'
import { runPlannedSync } from '../outlook/autoSync.ts'
import { importPipedrive } from '../pipedrive/importPipedrive.ts'
import type { DueHandlers } from './handlers.ts'

export const dealwrightHandlers: DueHandlers = {
  'dealwright-run': runDealRule,
  'dealwright-pipedrive': importPipedrive,
  'dealwright-outlook': runPlannedSync,
  'dealwright-rates': async (payload, host) => {
    const { currency, used } = readObject(payload)
    await fetchRatesOf(host, readText(currency, ''), readList(used).map(String))
    await rateClosedDeals(payload, host)
  },
  'dealwright-closed': rateClosedDeals,
  'dealwright-daily': async (payload, host) => {
    const { workspace_id, since } = readObject(payload)
    const p_workspace_id = readText(workspace_id, '')
    const day = readText(since, '')
    const people = dataOf(
      await asService(host).rpc('dealwright_daily', {
        p_workspace_id,
        ...(day && { p_since: day }),
      }),
    )
    for (const userId of people) {
      // One mailbox that refuses must not keep the others from their mail.
      await mailDigest(host, p_workspace_id, userId).catch((error) =>
        console.error('A digest could not be sent:', error),
      )
    }
  },
}

/** Deals that were closed before a rate was known, or before the workspace's new currency. */
async function rateClosedDeals(payload: unknown, host: FunctionHost) {
  const p_workspace_id = readText(readObject(payload).workspace_id, '')
  if (!p_workspace_id) return
  let hasMore = true
  while (hasMore) {
    hasMore = dataOf(await asService(host).rpc('dealwright_rate_closed', { p_workspace_id }))
  }
}

/** What closes and what is due of somebody's own deals; nothing on a day without any. */
async function mailDigest(host: FunctionHost, p_workspace_id: string, p_user_id: string) {
  const db = asService(host)
  const digest = readObject(
    dataOf(await db.rpc('dealwright_digest', { p_workspace_id, p_user_id })),
  )
  const workspace = dataOf(
    await db.from('workspaces').select('notation').eq('id', p_workspace_id).maybeSingle(),
  )
  const { date_format } = readNotation(workspace?.notation)
  const lines = (list: unknown) =>
    readList(list).map((each) => {
      const { title, day } = readObject(each)
      return `${writeDayAs(readText(day, ''), date_format)}: ${readText(title, '')}`
    })
  const [closing, due] = [lines(digest.closing), lines(digest.due)]
  const { data } = await db.auth.admin.getUserById(p_user_id)
  if (!data.user?.email || closing.length + due.length === 0) return
  const page = host.env('PAGE_URL')
  await host.sendMail(
    letter({
      to: data.user.email,
      subject: `Your deals today: ${closing.length} closing soon, ${due.length} due`,
      heading: 'Your deals today',
      paragraphs: [
        ...(closing.length ? ['Closing within a week:', ...closing] : []),
        ...(due.length ? ['Due:', ...due] : []),
      ],
      ...(page && { button: { label: 'Open your deals', link: `${page}/dealwright` } }),
    }),
  )
}
