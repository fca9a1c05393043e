import type postgres from 'postgres'
import type { Engine } from '../../backend/engine/engine.ts'

/** The project's database, in a transaction or not. */
type Sql = Pick<postgres.Sql, 'unsafe'>

interface Account {
  id: string
  email: string
  encrypted_password: string | null
}

/**
 * Copies the accounts with their passwords. Gives who has to choose a new one: those who haven't signed in since
 * passwords are kept in a form that both sides read.
 */
export async function moveAccounts(source: Engine, target: postgres.Sql): Promise<string[]> {
  const accounts = await source.asOwner(
    async (db) => (await db.query<Account>('select * from auth.users order by created_at')).rows,
  )
  const known = new Set(accounts.map(({ id }) => id))
  const there = await target.unsafe<{ id: string }[]>('select id from auth.users')
  if (there.some(({ id }) => !known.has(id))) {
    throw new Error(
      'The project has accounts of its own already. Take a new one, or its data would be replaced.',
    )
  }
  const columns = await columnsOf(target, 'users')
  const rows = accounts.map((account) => ({
    ...account,
    encrypted_password: account.encrypted_password?.startsWith('$argon2id$')
      ? account.encrypted_password
      : null,
    instance_id: '00000000-0000-0000-0000-000000000000',
    // Its sign-in can't read a token that is missing.
    ...Object.fromEntries(
      [...columns]
        .filter((name) => /_token$|_token_\w+$|^email_change$/.test(name))
        .map((name) => [name, '']),
    ),
  }))
  await target.begin(async (sql) => {
    await sql.unsafe('set local session_replication_role = replica')
    await put(sql, 'users', columns, rows)
    const identities = await columnsOf(sql, 'identities')
    const own = accounts.map(({ id, email }) => ({
      provider_id: id,
      user_id: id,
      provider: 'email',
      identity_data: { sub: id, email, email_verified: true },
      created_at: new Date(),
      updated_at: new Date(),
    }))
    if (identities.size > 0) await put(sql, 'identities', identities, own)
  })
  return rows.filter((row) => !row.encrypted_password).map(({ email }) => email)
}

async function columnsOf(sql: Sql, table: string): Promise<Set<string>> {
  const rows = await sql.unsafe<{ name: string }[]>(
    `select column_name as name from information_schema.columns
     where table_schema = 'auth' and table_name = $1 and is_generated = 'NEVER'`,
    [table],
  )
  return new Set(rows.map(({ name }) => name))
}

/**
 * Writes the rows in the columns that both sides know, in place of those of an earlier call: a password may have
 * changed since.
 */
async function put(sql: Sql, table: string, known: Set<string>, rows: object[]) {
  const columns = Object.keys(rows[0] ?? {}).filter((name) => known.has(name))
  if (columns.length === 0) return
  const list = columns.map((name) => `"${name}"`).join(', ')
  await sql.unsafe(`delete from auth.${table}`)
  await sql.unsafe(
    `insert into auth.${table} (${list}) select ${list} from json_populate_recordset(null::auth.${table}, $1::text::json)`,
    [JSON.stringify(rows)],
  )
}
