import { globSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Db } from '../backend/engine/engine.ts'
import { settingDefaults } from '../src/lib/settingDefaults.ts'
import { type SqlStatement, sqlStatements } from './sqlStatements.ts'

const root = join(import.meta.dirname, '..')
export const functionFiles = 'supabase/schemas/*/*.sql'

/** Where settings have their defaults, which the database reads by a function of its own. */
const settingsFile = 'src/lib/settingDefaults.ts'
const defaultsFunction = `create or replace function app.setting_defaults() returns jsonb
language sql immutable set search_path = '' as $$
  select '${JSON.stringify(settingDefaults, null, 2).replaceAll("'", "''")}'::jsonb
$$;`

/** What brings a database to the functions as `supabase/schemas/` has them. */
export interface FunctionChanges {
  /** Signatures that are no longer there, or that can't be replaced as they are. */
  dropped: string[]
  /** Names of functions whose text or rights differ. */
  changed: Set<string>
  /** The statements that make them. */
  statements: string[]
}

// A function that was made or replaced in this transaction counts as touched.
const states = `
  select p.oid::regprocedure::text as signature, n.nspname || '.' || p.proname as name,
    md5(pg_get_functiondef(p.oid) || coalesce((select string_agg(a::text, ' ' order by a::text) from unnest(p.proacl) a), '')) as state,
    p.xmin::text::bigint >= txid_current() % 4294967296 as touched
  from pg_proc p join pg_namespace n on n.oid = p.pronamespace
  where n.nspname in ('app', 'public') and p.prokind = 'f'
    and not exists (select from pg_depend d where d.objid = p.oid and d.deptype = 'e')`
interface State {
  signature: string
  name: string
  state: string
  touched: boolean
}

/** The function that a statement makes, or whose rights it sets. */
export const subjectOf = (sql: string) =>
  /^(?:create or replace function|select app\.offer\('|(?:revoke|grant)\b[^;]*? on function)\s*((?:app|public)\.\w+)/i.exec(
    sql,
  )?.[1]

/** Gives the open transaction the functions of `supabase/schemas/`, and says what that changed. */
export async function bringFunctions(db: Db): Promise<FunctionChanges> {
  // A function may speak of one that comes after it.
  await db.exec('set local check_function_bodies = off')
  const { rows: before } = await db.query<State>(states)
  const held = new Map(before.map((row) => [row.signature, row.state]))
  const dropped: string[] = []
  const statements: SqlStatement[] = []
  const files = await Promise.all(
    globSync(functionFiles, { cwd: root })
      .sort()
      .map(async (file) => [file, await readFile(join(root, file), 'utf8')] as const),
  )
  for (const [file, script] of [...files, [settingsFile, defaultsFunction] as const]) {
    for (const statement of sqlStatements(script)) {
      if (!subjectOf(statement.sql)) {
        throw new Error(`${file} is for functions and their rights alone: ${statement.sql}`)
      }
      statements.push(statement)
      await bring(db, statement.sql, dropped, file)
    }
  }
  const { rows: after } = await db.query<State>(states)
  for (const { signature, touched } of after) {
    if (touched) continue
    dropped.push(signature)
  }
  const changed = new Set(
    after.filter((row) => row.touched && held.get(row.signature) !== row.state).map((r) => r.name),
  )
  return {
    dropped,
    changed,
    statements: statements
      .map(({ sql }) => sql)
      .filter((sql) => changed.has(subjectOf(sql)?.toLowerCase() ?? '')),
  }
}

async function bring(db: Db, sql: string, dropped: string[], file: string) {
  await db.exec('savepoint before')
  try {
    await db.exec(sql)
  } catch (error) {
    // A function that returns something else, or names its arguments anew, can't be replaced: the hint says which.
    const outdated = /DROP FUNCTION (.+) first/.exec(String((error as { hint?: string }).hint))?.[1]
    if (!outdated) {
      throw new Error(`${file}: ${(error as Error).message}\n${sql.slice(0, 200)}`, {
        cause: error,
      })
    }
    await db.exec('rollback to savepoint before')
    await db.exec(`drop function ${outdated}`).catch((cause: Error) => {
      throw new Error(
        `${outdated} gets another form, but something uses it. Drop that above the functions of your migration, and make it anew below them. ${cause.message}`,
        { cause },
      )
    })
    dropped.push(outdated)
    await db.exec(sql)
  }
  await db.exec('release savepoint before')
}
