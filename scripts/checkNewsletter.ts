/**
 * Sends a newsletter to 10,000 people through the functions as a hosted project gets them, each call in a process of
 * its own: none may be missing, and no call may need more processor time than a project allows.
 */
import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { listen } from '../backend/listen.ts'
import { openTestBackend } from '../tests/ground/backend.ts'
import { openMailServer } from '../tests/ground/mailServer.ts'
import { importReaders, sendNews, writeImprint } from './bench/parts/news.ts'
import { findDeno } from './findDeno.ts'

const readers = 10_000
/** In milliseconds. */
const allowed = 2000
const mostCalls = 60

const file = join(import.meta.dirname, '../release/hosted/supabase/functions/run-due-work/index.ts')
const caller = join(import.meta.dirname, 'callBundle.js')
const mail = await openMailServer()
const backend = await openTestBackend()
const { port, stop } = await listen(backend.app.fetch, { port: 0 })
const { anonKey, serviceKey } = backend.context
const env = {
  ...process.env,
  ...mail.settings,
  SUPABASE_URL: `http://127.0.0.1:${port}`,
  SUPABASE_ANON_KEY: anonKey,
  SUPABASE_SERVICE_ROLE_KEY: serviceKey,
  PAGE_URL: 'https://page.example.com',
  ALLOW_LOCAL_CALLS: 'true',
  MAIL_PEOPLE_PER_DAY: String(readers),
}
let longest = 0
let calls = 0
try {
  const ann = await backend.user('ann')
  const workspaceId = await backend.workspace(ann)
  await writeImprint(ann.client, workspaceId)
  await importReaders(ann.client, workspaceId, readers)
  await sendNews(ann.client, workspaceId)
  const deno = findDeno()
  while (mail.letters.length < readers && calls < mostCalls) {
    // The project's timer asks every ten seconds, and an hour of that would be long here.
    await backend.service
      .from('due_work')
      .update({ due_at: new Date().toISOString() })
      .eq('kind', 'send-letters')
      .eq('status', 'waiting')
    const { stdout } = await promisify(execFile)(deno, ['run', '-A', '--no-check', caller, file], {
      env,
    })
    const { status, body, time } = JSON.parse(stdout.trim().split('\n').at(-1)!)
    if (status !== 200) throw new Error(`A call answered ${status}: ${body}`)
    longest = Math.max(longest, time)
    calls += 1
  }
  const reached = new Set(mail.letters.map(({ to }) => to)).size
  console.log(
    `${mail.letters.length} letters to ${reached} people in ${calls} calls, the longest of ${Math.round(longest)} ms of processor time`,
  )
  if (reached !== readers || mail.letters.length !== readers || longest > allowed)
    process.exitCode = 1
} finally {
  await stop()
  await mail.close()
  await backend.close()
}
