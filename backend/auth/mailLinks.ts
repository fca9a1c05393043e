import { createHash, randomBytes } from 'node:crypto'
import type { Db } from '../engine/engine.ts'

export const linkKinds = ['signup', 'recovery', 'invite', 'magiclink', 'email_change'] as const
export type LinkKind = (typeof linkKinds)[number]

interface MailLink {
  kind: LinkKind | 'code'
  userId: string
  /** The address that an "email_change" link confirms. */
  newEmail?: string
  /** What the asking page keeps the answer to, when it wants a code in place of a session. */
  challenge?: string
}

const day = 86_400
const lifetimes = {
  signup: 7 * day,
  invite: 7 * day,
  recovery: 3600,
  magiclink: 3600,
  email_change: day,
  code: 300,
}

/** Makes a one-time token; a newer one of the same kind replaces it. */
export async function createLink(db: Db, link: MailLink): Promise<string> {
  const token = randomBytes(32).toString('base64url')
  await db.query(
    'delete from auth.mail_links where expires_at < now() or (user_id = $1 and kind = $2)',
    [link.userId, link.kind],
  )
  await db.query(
    `insert into auth.mail_links (digest, user_id, kind, new_email, challenge, expires_at)
     values ($1, $2, $3, $4, $5, now() + make_interval(secs => $6))`,
    [
      digest(token),
      link.userId,
      link.kind,
      link.newEmail ?? null,
      link.challenge ?? null,
      lifetimes[link.kind],
    ],
  )
  return token
}

/** Uses a token up; undefined when it is unknown, expired or was used before. */
export async function redeemLink(
  db: Db,
  token: string,
  kinds: readonly MailLink['kind'][],
): Promise<MailLink | undefined> {
  const { rows } = await db.query<MailLink>(
    `delete from auth.mail_links where digest = $1 and kind = any ($2) and expires_at > now()
     returning kind, user_id as "userId", new_email as "newEmail", challenge`,
    [digest(token), kinds],
  )
  return rows[0]
}

/** Makes the links that are still on their way to a person worthless. */
export async function dropLinks(db: Db, userId: string): Promise<void> {
  await db.query('delete from auth.mail_links where user_id = $1', [userId])
}

const digest = (token: string) => createHash('sha256').update(token).digest('hex')
