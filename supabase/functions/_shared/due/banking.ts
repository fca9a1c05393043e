import { readObject, readText } from '#lib/read.ts'
import { runScheduledRules } from '../finance/runBankRules.ts'
import { syncBankFeed } from '../finance/syncBankFeed.ts'
import type { DueHandlers } from './handlers.ts'

export const bankingHandlers: DueHandlers = {
  'fiscora-bank-rules': (payload, host) =>
    runScheduledRules(host, readText(readObject(payload).schedule_id, '')),
  'fiscora-bank-feed': async (payload, host) => {
    await syncBankFeed(host, readText(readObject(payload).connection_id, ''))
  },
}
