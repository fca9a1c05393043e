import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createClient } from '@supabase/supabase-js'
import type { Figure } from '../bench.ts'
import { startProcess } from './parts/startProcess.ts'

const clients = 50

const person = { email: 'ann@example.com', password: 'correct horse' }

/** A register of 100,000 names, filled and closed as on an earlier day. */
async function fillRegister(data: string): Promise<string> {
  const { url, anonKey, stop } = await startProcess(data)
  const ann = createClient(url, anonKey, { auth: { persistSession: false } })
  const { data: account } = await ann.auth.signUp(person)
  const insert = async (table: string, row: object) => {
    const { data: added, error } = await ann.from(table).insert(row).select('id').single()
    if (error) throw error
    return added.id as string
  }
  const workspace_id = await insert('workspaces', { name: 'Bench', created_by: account.user?.id })
  const company_id = await insert('sharewick_companies', { workspace_id, name: 'Northwind' })
  for (let i = 0; i < 100; i += 1) {
    const holders = Array.from({ length: 1000 }, (_, n) => ({
      company_id,
      name: `Holder ${i * 1000 + n} of many`,
      shares: n,
    }))
    const { error } = await ann.from('sharewick_shareholders').insert(holders)
    if (error) throw error
  }
  // As much later as the backend looks through what has changed.
  await new Promise((done) => setTimeout(done, 35_000))
  await stop()
  return company_id
}

/** Short reads by many clients while one of them waits for a report that takes seconds. */
export default async function benchLongRead(): Promise<Figure[]> {
  const data = await mkdtemp(join(tmpdir(), 'bench-'))
  const company_id = await fillRegister(data)
  const { url, anonKey, stop } = await startProcess(data)
  const ann = createClient(url, anonKey, { auth: { persistSession: false } })
  await ann.auth.signInWithPassword(person)

  // Searches in every name of the register, word by word.
  const words = Array.from({ length: 30 }, (_, i) => `name.ilike.*h*o*d*r*${i}x*`)
  const report = async () => {
    const began = performance.now()
    const { error } = await ann.from('sharewick_shareholders').select('id').or(words.join())
    if (error) throw error
    return performance.now() - began
  }
  /** The longest wait for a short read while `meanwhile` goes on. */
  async function longestWait(meanwhile: () => Promise<number>) {
    let isOver = false
    const waits: number[] = []
    const read = async () => {
      while (!isOver) {
        const began = performance.now()
        const { error } = await ann.from('sharewick_companies').select().eq('id', company_id)
        if (error) throw error
        waits.push(performance.now() - began)
      }
    }
    const reading = Array.from({ length: clients }, read)
    await new Promise((done) => setTimeout(done, 500))
    const took = await meanwhile()
    isOver = true
    await Promise.all(reading)
    waits.sort((a, b) => a - b)
    return { took, longest: waits.at(-1) ?? 0, usual: waits[Math.floor(waits.length / 2)] ?? 0 }
  }

  const measure = async () => {
    const first = await longestWait(report)
    await ann.from('sharewick_shareholders').insert({ company_id, name: 'Holder of one' })
    return { first, later: await longestWait(report) }
  }
  const { first, later } = await measure().finally(async () => {
    await stop()
    await rm(data, { recursive: true })
  })
  const describe = ({ took, longest, usual }: typeof first) =>
    `${Math.round(longest)} ms, usually ${Math.round(usual)} ms, beside ${(took / 1000).toFixed(1)} s`
  return [
    {
      what: `The longest wait of ${clients} readers beside a report that is new`,
      measured: describe(first),
      promised: 'within 2 s',
    },
    {
      what: 'The same beside a report that was read before',
      measured: describe(later),
      promised: 'within 0.5 s',
    },
  ]
}
