import type { Db } from '../engine/engine.ts'
import { AuthError } from './authError.ts'

interface Limit {
  /** This many attempts an hour are free. */
  free: number
  /** The longest pause in seconds; short where someone else's guesses could hold up the owner. */
  longest: number
}

/**
 * Counts an attempt before it is made, so that guesses sent side by side can't slip through.
 * One that comes during a pause is refused and doesn't count.
 */
export async function countAttempt(db: Db, key: string, { free, longest }: Limit): Promise<void> {
  const counted = await db.query(
    `insert into auth.attempts as a (key, count) values ($1, 1)
     on conflict (key) do update set
       count = case when a.since between now() - interval '1 hour' and now() then a.count + 1 else 1 end,
       since = case when a.since between now() - interval '1 hour' and now() then a.since else now() end,
       last_at = now()
     -- After the clock was set back, an attempt of the future holds nobody up.
     where a.last_at > now() or a.last_at + auth.pause_after(a.count, $2, $3) <= now()
     returning key`,
    [key, free, longest],
  )
  if (counted.rows.length > 0) return
  const { rows } = await db.query<{ wait: number }>(
    `select ceil(extract(epoch from last_at + auth.pause_after(count, $2, $3) - now()))::int as wait
     from auth.attempts where key = $1`,
    [key, free, longest],
  )
  const wait = Math.max(rows[0]?.wait ?? 1, 1)
  throw new AuthError(
    429,
    'over_request_rate_limit',
    `Too many attempts. Try again in ${wait} ${wait === 1 ? 'second' : 'seconds'}.`,
  )
}

/** An attempt that turned out right doesn't count. */
export async function forgiveAttempt(db: Db, key: string): Promise<void> {
  await db.query('update auth.attempts set count = greatest(count - 1, 0) where key = $1', [key])
}

/** Forgets all attempts under a key, wrong ones included. */
export async function forgetAttempts(db: Db, key: string): Promise<void> {
  await db.query('delete from auth.attempts where key = $1', [key])
}

/** Counts a message to an address, so that nobody's mailbox can be flooded through us. */
export const countMail = (db: Db, email: string): Promise<void> =>
  countAttempt(db, `mail|${email}`, { free: 3, longest: 900 })
