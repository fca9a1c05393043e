import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { createClient } from '@supabase/supabase-js'
import type { Figure } from '../bench.ts'
import { startProcess } from './parts/startProcess.ts'

const entries = 40_000
const atOnce = 20

/**
 * Old books that come in after a pause: PostgreSQL has planned for an empty ledger by then, and would read
 * it from end to end for each entry if nobody counted it anew.
 */
export default async function benchEntries(): Promise<Figure[]> {
  const data = await mkdtemp(join(tmpdir(), 'bench-'))
  const { url, anonKey, stop } = await startProcess(data)
  const ann = createClient(url, anonKey, { auth: { persistSession: false } })
  const { data: account } = await ann.auth.signUp({
    email: 'ann@example.com',
    password: 'correct horse',
  })
  const insert = async (table: string, row: object) => {
    const { data: added, error } = await ann.from(table).insert(row).select('id').single()
    if (error) throw error
    return added.id as string
  }
  const workspace_id = await insert('workspaces', { name: 'Bench', created_by: account.user?.id })
  const company_id = await insert('ledgra_companies', {
    workspace_id,
    name: 'Northwind',
    base_currency: 'EUR',
  })
  const accountOf = (code: string, account_type: string) =>
    insert('ledgra_accounts', { company_id, code, name: `Account ${code}`, account_type })
  const bank = await accountOf('9001', 'asset')
  const costs = await accountOf('9002', 'expense')

  const post = async (n: number) => {
    const { error } = await ann.rpc('ledgra_post_entry', {
      p_company_id: company_id,
      p_entry: { date: '2026-03-01', description: `Delivery ${n}` },
      p_lines: [
        { account_id: costs, debit: n, credit: 0 },
        { account_id: bank, debit: 0, credit: n },
      ],
    })
    if (error) throw error
  }
  const postAll = async (from: number, to: number) => {
    const began = performance.now()
    let next = from
    const work = async () => {
      while (next < to) {
        next += 1
        await post(next)
      }
    }
    await Promise.all(Array.from({ length: atOnce }, work))
    return (performance.now() - began) / (to - from)
  }
  await postAll(0, 500)
  await pause(35_000)
  const tenth = entries / 10
  const first = await postAll(500, tenth)
  await postAll(tenth, entries - tenth)
  const last = await postAll(entries - tenth, entries)
  await stop()
  await rm(data, { recursive: true })
  return [
    {
      what: `Of ${entries} entries posted after a pause, one of the first and one of the last tenth`,
      measured: `${first.toFixed(1)} and ${last.toFixed(1)} ms`,
      promised: 'the same',
    },
  ]
}
