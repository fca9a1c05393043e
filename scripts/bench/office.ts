/*
 * Builds an office database, starts the backend on it and lets many signed-in people work at once
 * for some minutes. Each person has a client with an open realtime channel and goes through the
 * acts in turn, a timed read and then a timed write. The waits go into one shared list with the
 * minute they ended in, and the figures set the second minute against the last to show whether the
 * backend slows down. The ids of rows are computed from names, so no act has to look them up
 * first.
 */
import { createHash } from 'node:crypto'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { sign } from 'hono/jwt'
import { migratedSnapshot } from '../../backend/engine/migratedSnapshot.ts'
import { openEngine } from '../../backend/engine/openEngine.ts'
import type { Database } from '../../src/lib/database.generated.ts'
import type { Figure } from '../bench.ts'
import { fillOffice } from './parts/fillOffice.ts'
import { startProcess } from './parts/startProcess.ts'

/**
 * Only an unset variable gives the default here; OFFICE_PEOPLE=0 would stay 0.
 */
const people = Number(process.env.OFFICE_PEOPLE ?? 100)
const minutes = Number(process.env.OFFICE_MINUTES ?? 10)
/** Each does something every 20 seconds. */
const every = 20_000

/**
 * The same value goes into the backend's settings and signs the tokens below, which is why they
 * can be made here without anyone signing in.
 */
const secret = 'a secret for a bench, long enough to sign with'

async function makeOffice(data: string): Promise<string[]> {
  await mkdir(data, { recursive: true })
  await writeFile(join(data, 'settings.env'), `SECRET=${secret}\n`)
  const engine = await openEngine({
    folder: join(data, 'database'),
    snapshot: await migratedSnapshot(),
    ownerLimit: Infinity,
  })
  const ids = await fillOffice(engine, people)
  // The engine has to let go of the database folder before the backend's own process opens it.
  await engine.close()
  return ids
}

type Client = SupabaseClient<Database>

/** The ids that the script gives its rows. */
const idOf = (name: string) =>
  createHash('md5')
    .update(name)
    .digest('hex')
    .replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5')

/** What people do in their apps: each looks something up, then changes something. */
const acts = [
  (client: Client, n: number) => ({
    read: () =>
      client
        .from('database_rows')
        .select()
        .eq('database_id', idOf(`table${n}`))
        .order('position')
        .order('id')
        .limit(1000),
    // Changes one property in one of the rows 1 to 1,000 of table n. The clock picks the row: a
    // time that ends in 042 gives row 43.
    write: () =>
      client
        .from('database_rows')
        .update({ data: { [idOf(`property${n}.1`)]: `${Date.now()}` } })
        .eq('id', idOf(`row${n}.${1 + (Date.now() % 1000)}`)),
  }),
  (client: Client, n: number) => ({
    read: () => client.from('pages').select('id, title').order('updated_at').order('id').limit(50),
    // With n from 1 to 300 this reaches every fortieth page, from page40 to page12000.
    write: () =>
      client
        .from('pages')
        .update({ title: `Minutes ${Date.now()}` })
        .eq('id', idOf(`page${n * 40}`)),
  }),
  (client: Client, n: number) => ({
    read: () => client.rpc('ledgra_bank_lines', { p_company_id: idOf('company') }),
    // Debit and credit are both n, so the entry balances whatever n is.
    write: () =>
      client.rpc('ledgra_post_entry', {
        p_company_id: idOf('company'),
        p_entry: { date: '2026-06-01', description: `Delivery ${n}` },
        p_lines: [
          { account_id: idOf('account2'), debit: n, credit: 0 },
          { account_id: idOf('account4'), debit: 0, credit: n },
        ],
      }),
  }),
]

/** An office at work: the table or page that each has open tells them what others change there. */
export default async function benchOffice(): Promise<Figure[]> {
  const data = await mkdtemp(join(tmpdir(), 'office-'))
  const ids = await makeOffice(data)
  const { url, anonKey, stop } = await startProcess(data)
  const waits: { minute: number; isWrite: boolean; took: number }[] = []
  const began = Date.now()
  // Throws on an error, so a failed call ends the bench instead of counting as a quick one. A wait
  // belongs to the minute in which its answer came, not the one in which it was asked.
  const timed = async (
    isWrite: boolean,
    ask: () => PromiseLike<{ error: { message: string } | null }>,
  ) => {
    const start = performance.now()
    const { error } = await ask()
    if (error) throw new Error(error.message)
    const minute = Math.floor((Date.now() - began) / 60_000)
    waits.push({ minute, isWrite, took: performance.now() - start })
  }

  const end = began + minutes * 60_000
  const clients: Client[] = []
  async function atWork(id: string, who: number) {
    const claims = { sub: id, email: `person${who + 1}@example.com`, role: 'authenticated' }
    // The token outlasts the planned end by an hour, so it doesn't run out during the work. The
    // claim exp counts seconds while end is in milliseconds, hence the division.
    const token = await sign(
      { ...claims, aud: 'authenticated', exp: Math.floor(end / 1000) + 3600 },
      secret,
      'HS256',
    )
    const client = createClient<Database>(url, anonKey, { accessToken: async () => token })
    clients.push(client)
    // Person 3 listens to table4. Person 0 writes to that same table at step 3, so changes by
    // others do reach open channels.
    const filter = `database_id=eq.${idOf(`table${1 + who}`)}`
    // The handler does nothing, as the load that counts is the backend's work of telling the
    // listeners.
    client
      .channel(`office-${who}`)
      .on(
        'postgres_changes',
        { event: '*', schema: 'public', table: 'database_rows', filter },
        () => {},
      )
      .subscribe()
    // Spreads the starts over one interval, so that not all ask at the same moment: with 100
    // people they begin 200 ms apart, and the one at index 50 waits 10 seconds.
    await pause((every * who) / people)
    // Starting at who gives neighbours different acts. The person at index 4 begins with step 4,
    // which is the second act with n = 5, and goes on to the third act with n = 6.
    for (let step = who; Date.now() < end; step += 1) {
      const { read, write } = acts[step % acts.length]!(client, 1 + (step % 300))
      await timed(false, read)
      await timed(true, write)
      await pause(every)
    }
  }
  try {
    // The first failure rejects here and leads straight to the cleaning up below, without waiting
    // for the others.
    await Promise.all(ids.map(atWork))
  } finally {
    // Channels are closed while the backend still runs, then the process ends, and only then can
    // its folder go.
    await Promise.all(clients.map((client) => client.removeAllChannels()))
    await stop()
    await rm(data, { recursive: true })
  }

  // Sorts the waits of one minute and kind and picks by position: of 100 waits, 0.5 takes index 50
  // and 0.99 takes index 99, the longest. A minute without waits gives 0.
  const share = (minute: number, isWrite: boolean, part: number) => {
    const own = waits.filter((wait) => wait.minute === minute && wait.isWrite === isWrite)
    const sorted = own.map(({ took }) => took).sort((a, b) => a - b)
    return Math.round(sorted[Math.floor(sorted.length * part)] ?? 0)
  }
  // Minutes count from 0, so 1 is the second one. The first is left out, as people are still
  // starting in it.
  const describe = (minute: number, isWrite: boolean) =>
    `${share(minute, isWrite, 0.5)} / ${share(minute, isWrite, 0.99)} ms`
  return [false, true].map((isWrite) => ({
    what: `${people} people at work, ${isWrite ? 'writes' : 'reads'} p50 / p99`,
    measured: `${describe(1, isWrite)} in the second minute, ${describe(minutes - 1, isWrite)} in the last`,
    promised: isWrite ? 'no slower in the end' : 'p99 under 50 ms, and no slower in the end',
  }))
}
