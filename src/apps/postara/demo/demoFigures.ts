import { readFigures } from '../insights/figures.ts'
import { computeInboxHealth } from '../insights/inboxHealth.ts'
import { productivityStats } from '../insights/productivity.ts'
import { demoThreads } from './demoThreads.ts'

const day = 86_400_000

/** In place of a query that asks a server. */
export const sample = <T>(data: T) => ({ data, error: null, refetch: () => {} })

/** The figures of the samples, counted as those of a mailbox are. */
export function demoFigures(days: number) {
  const mails = demoThreads('inbox')
    .flatMap(({ messages = [] }) => messages)
    .filter(({ sent_at }) => Date.now() - Date.parse(sent_at ?? '') < days * day)
    .map((mail) => ({ ...mail, at: new Date(mail.sent_at ?? '') }))
  const perDay = Map.groupBy(mails, ({ at }) => at.toLocaleDateString('sv'))
  const perHour = Map.groupBy(mails, ({ at }) => `${at.getDay() || 7} ${at.getHours()}`)
  return readFigures({
    sent: 0,
    received: mails.length,
    days: Object.fromEntries([...perDay].map(([name, those]) => [name, [0, those.length]])),
    hours: [...perHour].map(([name, those]) => [...name.split(' ').map(Number), those.length]),
    people: mails.map(({ from_email, from_name, sent_at }) => ({
      email: from_email,
      name: from_name,
      received: 1,
      last_at: sent_at,
    })),
  })
}

export function demoHealth() {
  const threads = demoThreads('inbox')
  const counts = {
    threads: threads.length,
    unread: threads.filter(({ is_read }) => !is_read).length,
    stale: 0,
    unlabeled: threads.filter(({ labels }) => labels.length === 0).length,
    starred: threads.filter(({ is_starred }) => is_starred).length,
    archived: 0,
  }
  const health = computeInboxHealth(counts)
  const scores = [health.overall]
  return { ...health, scores, stats: productivityStats(counts, scores) }
}
