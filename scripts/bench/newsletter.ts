/*
 * Starts a backend on a temporary folder, imports readers, counts a segment and sends a newsletter
 * to a local mail server. While the sending runs, one loop polls the job, times those short reads,
 * kills and restarts the backend at set points and lets some readers unsubscribe. The data folder
 * and the mail server outlive the kills, so the letters gathered there show at the end whether
 * somebody got two. Client and stop function belong to one process and are replaced together after
 * a restart.
 */
import { spawn } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createClient } from '@supabase/supabase-js'
import { openMailServer } from '../../tests/ground/mailServer.ts'
import type { Figure } from '../bench.ts'
import { importReaders, must, sendNews, writeImprint } from './parts/news.ts'

const root = join(import.meta.dirname, '../..')
/**
 * An unset, empty or zero READERS gives 50,000, since || passes over each of these.
 */
const readers = Number(process.env.READERS || 50_000)
const person = { email: 'ann@example.com', password: 'correct horse' }
const pause = (time: number) => new Promise((done) => setTimeout(done, time))

/**
 * Gives back a client for the new process and a function that ends it. Calling this again with the
 * same folder carries on with the data that the process before it left there.
 */
async function start(data: string, env: Record<string, string>) {
  const command = ['backend/main.ts', '--data', data, '--port', '0', '--print-keys']
  const backend = spawn(process.execPath, command, {
    cwd: root,
    env: { ...process.env, ...env, CONFIRM_EMAIL: 'false', ALLOW_LOCAL_CALLS: 'true' },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  // With port 0 the system picks a free port, so the address is known only from what the process
  // prints. The first chunk of output is parsed whole as JSON, so nothing else may be printed
  // before it.
  const line = await new Promise<string>((done) =>
    backend.stdout.once('data', (text) => done(`${text}`)),
  )
  const { url, anonKey } = JSON.parse(line) as { url: string; anonKey: string }
  const ann = createClient(url, anonKey, { auth: { persistSession: false } })
  const stop = async (signal: 'SIGTERM' | 'SIGKILL' = 'SIGTERM') => {
    // The listener is set before the signal goes out, so the exit can't be missed. Waiting for it
    // keeps two processes from having the same data folder open.
    const ended = new Promise((done) => backend.once('exit', done))
    backend.kill(signal)
    await ended
  }
  return { ann, stop }
}

/** A newsletter to 50,000 people, while the backend is killed twice and twenty of them leave. */
export default async function benchNewsletter(): Promise<Figure[]> {
  const server = await openMailServer()
  const data = await mkdtemp(join(tmpdir(), 'bench-'))
  let { ann, stop } = await start(data, server.settings)
  const { user } = await must(ann.auth.signUp(person))
  const { id: workspace_id } = await must(
    ann.from('workspaces').insert({ name: 'Bench', created_by: user?.id }).select('id').single(),
  )
  await writeImprint(ann, workspace_id)

  const importing = performance.now()
  await importReaders(ann, workspace_id, readers)
  const imported = performance.now() - importing

  const segmenting = performance.now()
  const conditions = [{ field: 'tags', operator: 'contains', value: 'vip' }]
  await must(
    ann.rpc('heraldo_count_segment', {
      p_workspace_id: workspace_id,
      p_conditions: { logic: 'and', conditions },
    }),
  )
  const segmented = performance.now() - segmenting

  const sending = performance.now()
  await sendNews(ann, workspace_id)

  const waits: number[] = []
  const firstWaits: number[] = []
  const gone = new Set<string>()
  let kills = 0
  let isFresh = false
  // After 15 minutes the loop gives up even if the job is neither completed nor failed, and the
  // figures then show how far it came.
  while (performance.now() - sending < 900_000) {
    const began = performance.now()
    // An error isn't thrown here: the wait isn't counted, processed falls back to 0, and the next
    // round asks again.
    const { data: jobs, error } = await ann.from('heraldo_send_jobs').select('status, processed')
    // What a backend has just started to do includes reading its own data for the first time.
    if (!error) (isFresh ? firstWaits : waits).push(performance.now() - began)
    isFresh = false
    const { status, processed = 0 } = jobs?.[0] ?? {}
    if (status === 'completed' || status === 'failed') break
    // The kills come after a third and two thirds of the readers: with 50,000, once processed is
    // above 16,666 and then above 33,333.
    if (kills < 2 && processed > (readers * (kills + 1)) / 3) {
      kills += 1
      await stop('SIGKILL')
      ;({ ann, stop } = await start(data, server.settings))
      // The new client keeps no session from the old one, so ann has to sign in again before her
      // next read.
      await ann.auth.signInWithPassword(person)
      isFresh = true
    }
    // Spreads the leaving over the sending: the first reader goes after the first letter, the
    // second once there are more than 100, the twentieth after more than 1,900. If a request
    // fails, gone doesn't grow and the next round tries with the newest letter.
    if (gone.size < 20 && server.letters.length > gone.size * 100) {
      const letter = server.letters.at(-1)!
      const link = /List-Unsubscribe: <([^>]+)>/.exec(letter.text)?.[1]
      // The address of the backend changes with each start.
      if (link && (await fetch(link, { method: 'POST' }).catch(() => undefined))?.ok)
        gone.add(letter.to)
    }
    await pause(20)
  }
  const sent = performance.now() - sending
  const [end] = await must(ann.from('heraldo_send_jobs').select('status, processed, sent, failed'))
  const to = server.letters.map((letter) => letter.to)
  // All letters less the distinct addresses: 50,003 letters to 50,000 people make 3.
  const twice = to.length - new Set(to).size
  // The process must have ended before its data folder is removed.
  await stop()
  await server.close()
  await rm(data, { recursive: true })
  waits.sort((a, b) => a - b)
  // Picks from the sorted waits by position: of 101 waits, 0.5 takes index 50, 0.99 takes index 99
  // and 1 the last. With no waits it gives 0.
  const at = (part: number) => Math.round(waits[Math.floor((waits.length - 1) * part)] ?? 0)
  return [
    {
      what: `${readers} rows imported`,
      measured: `${(imported / 1000).toFixed(1)} s`,
      promised: 'within a minute',
    },
    {
      what: 'Counted by a segment',
      measured: `${Math.round(segmented)} ms`,
      promised: 'within 2 s',
    },
    {
      what: `${to.length} mails, the backend killed ${kills} times, ${gone.size} readers gone`,
      measured: `${(sent / 1000).toFixed(0)} s, ${twice} twice, ${JSON.stringify(end)}`,
      promised: 'within 10 minutes, none twice',
    },
    {
      what: 'A short read beside it',
      measured: `usually ${at(0.5)} ms, 99 % within ${at(0.99)} ms, longest ${at(1)} ms, first after a start ${Math.round(Math.max(0, ...firstWaits))} ms`,
      promised: 'under 50 ms',
    },
  ]
}
