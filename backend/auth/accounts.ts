import type { Db } from '../engine/engine.ts'
import { AuthError } from './authError.ts'

/** A row of auth.users. */
export interface Account {
  id: string
  role: string
  email: string
  encrypted_password: string | null
  email_confirmed_at: Date | null
  last_sign_in_at: Date | null
  banned_until: Date | null
  raw_app_meta_data: Record<string, unknown>
  raw_user_meta_data: Record<string, unknown>
  created_at: Date
  updated_at: Date
}

export interface AccountChanges {
  email?: string
  passwordHash?: string
  confirmed?: boolean
  /** A link that was sent to the address has been followed. The time tells it from a mere confirmation. */
  proven?: boolean
  /** Laid over what is there, key by key; null removes a key. */
  userMeta?: Record<string, unknown>
  appMeta?: Record<string, unknown>
  /** How long the account is shut, such as "24h", or "none". */
  ban?: string
}

export async function accountById(db: Db, id: string): Promise<Account | undefined> {
  const { rows } = await db.query<Account>('select * from auth.users where id = $1', [id])
  return rows[0]
}

export async function accountByEmail(db: Db, email: string): Promise<Account | undefined> {
  const { rows } = await db.query<Account>('select * from auth.users where lower(email) = $1', [
    email,
  ])
  return rows[0]
}

export async function requireFreeAddress(db: Db, email: string): Promise<void> {
  if (!(await accountByEmail(db, email))) return
  throw new AuthError(422, 'email_exists', 'This e-mail address already has an account.')
}

export async function createAccount(
  db: Db,
  { email, ...changes }: AccountChanges & { email: string },
  id?: string,
): Promise<Account> {
  const { rows } = await db.query<{ id: string }>(
    `insert into auth.users (id, email, raw_app_meta_data, raw_user_meta_data)
     values (coalesce($1::uuid, gen_random_uuid()), $2, '{"provider": "email", "providers": ["email"]}', $3)
     returning id`,
    // What happens when an account is made reads the name from here.
    [id ?? null, email, JSON.stringify(changes.userMeta ?? {})],
  )
  return (await changeAccount(db, rows[0]!.id, changes))!
}

const merged = (column: string, patch: string) =>
  `(select coalesce(jsonb_object_agg(key, value), '{}')
    from jsonb_each(${column} || coalesce(${patch}::jsonb, '{}')) where value <> 'null')`

export async function changeAccount(
  db: Db,
  id: string,
  { email, passwordHash, confirmed, proven, userMeta, appMeta, ban }: AccountChanges,
): Promise<Account | undefined> {
  const { rows } = await db.query<Account>(
    `update auth.users set
       email = coalesce($2, email),
       encrypted_password = coalesce($3, encrypted_password),
       email_confirmed_at = case when $8 then now() when $4 then coalesce(email_confirmed_at, created_at) else email_confirmed_at end,
       raw_user_meta_data = ${merged('raw_user_meta_data', '$5')},
       raw_app_meta_data = ${merged('raw_app_meta_data', '$6')},
       banned_until = case when $7::text is null then banned_until when $7 = 'none' then null
         else now() + $7::interval end,
       updated_at = now()
     where id = $1 returning *`,
    [
      id,
      email ?? null,
      passwordHash ?? null,
      confirmed ?? false,
      userMeta ? JSON.stringify(userMeta) : null,
      appMeta ? JSON.stringify(appMeta) : null,
      ban ?? null,
      proven ?? false,
    ],
  )
  return rows[0]
}

/** Whether someone uses the account who has never shown that its address is theirs. */
export const isOnlyClaimed = ({ email_confirmed_at: at, created_at }: Account): boolean =>
  at !== null && at.getTime() <= created_at.getTime() + 1000

/**
 * Lets nobody in until a password is chosen anew. For an address that two people claim: whoever follows
 * the letter to it chooses.
 */
export async function forgetPassword(db: Db, id: string): Promise<void> {
  await db.query('update auth.users set encrypted_password = null where id = $1', [id])
}

/** Keeps the same password in another form, unless it has changed meanwhile. */
export async function renewHash(db: Db, { id, encrypted_password }: Account, hash: string) {
  await db.query(
    'update auth.users set encrypted_password = $3 where id = $1 and encrypted_password = $2',
    [id, encrypted_password, hash],
  )
}

/** The account as the client library reads it. */
export function userOf(account: Account) {
  const { id, email, role, created_at, updated_at, last_sign_in_at } = account
  const times = { last_sign_in_at: last_sign_in_at ?? undefined, created_at, updated_at }
  return {
    id,
    aud: 'authenticated',
    role,
    email,
    phone: '',
    email_confirmed_at: account.email_confirmed_at ?? undefined,
    confirmed_at: account.email_confirmed_at ?? undefined,
    banned_until: account.banned_until ?? undefined,
    app_metadata: account.raw_app_meta_data,
    user_metadata: account.raw_user_meta_data,
    identities: [
      {
        identity_id: id,
        id,
        user_id: id,
        provider: 'email',
        email,
        identity_data: { sub: id, email, email_verified: account.email_confirmed_at !== null },
        ...times,
      },
    ],
    is_anonymous: false,
    ...times,
  }
}
