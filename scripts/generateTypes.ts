/**
 * Migrates the database that a first start begins with, and writes the types of its tables and
 * functions, so that a wrong column name does not compile; the same for the edge functions. Beside them it
 * writes a page for each table, for people. Runs before check, build and test; as long as the migrations stay
 * the same, it costs nothing.
 */
import { createHash } from 'node:crypto'
import { globSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { migratedSnapshot, snapshotSources } from '../backend/engine/migratedSnapshot.ts'
import { openEngine } from '../backend/engine/openEngine.ts'
import { functionFiles } from './databaseFunctions.ts'
import { describeTables, tablePages } from './describeTables.ts'
import { whenChanged } from './whenChanged.ts'

const target = join(import.meta.dirname, '../src/lib/database.generated.ts')
const functions = join(import.meta.dirname, '../supabase/functions')

const scalar: Record<string, string> = {
  bool: 'boolean',
  int2: 'number',
  int4: 'number',
  int8: 'number',
  float4: 'number',
  float8: 'number',
  numeric: 'number',
  json: 'Json',
  jsonb: 'Json',
  void: 'undefined',
}
const typeOf = (name: string): string =>
  name.startsWith('_') ? `${typeOf(name.slice(1))}[]` : (scalar[name] ?? 'string')

interface Column {
  table: string
  name: string
  type: string
  nullable: boolean
  optional: boolean
}
interface Key {
  table: string
  name: string
  columns: string[]
  target: string
  target_columns: string[]
  unique: boolean
}
interface Routine {
  name: string
  names: string[] | null
  modes: string[] | null
  types: string[]
  defaults: number
  result: string
  result_table: string | null
  set: boolean
}

const snapshot = await migratedSnapshot()
const fingerprint = createHash('sha256')
  .update(basename(snapshot))
  .update(await readFile(import.meta.filename))
const stamp = `// ${fingerprint.digest('hex')}`
const existing = await readFile(target, 'utf8').catch(() => '')
if (!existing.startsWith(stamp)) await writeFile(target, await generate())

const tableSources = [...snapshotSources, functionFiles, 'scripts/describeTables.ts']
await whenChanged('tables', { sources: tableSources, result: tablePages }, () =>
  describeTables(snapshot),
)

/** Whether a function asks a model, itself or by what it uses: the page must be able to stop it. */
async function asksModel(file: string, seen = new Set<string>()): Promise<boolean> {
  if (/_shared\/ai\/(askModel|streamModel)\.ts$/.test(file)) return true
  if (seen.has(file)) return false
  seen.add(file)
  const text = await readFile(file, 'utf8')
  for (const [, path] of text.matchAll(/from '(\.[^']+\.ts)'/g)) {
    if (await asksModel(join(dirname(file), path!), seen)) return true
  }
  return false
}

// Types alone cross over to the page: what each edge function takes and answers.
const names = globSync('*/index.ts', { cwd: functions }).map(dirname).sort()
const asking: string[] = []
for (const name of names) {
  if (await asksModel(join(functions, name, 'index.ts'))) asking.push(name)
}
await writeFile(
  join(import.meta.dirname, '../src/lib/functions.generated.ts'),
  `export interface EdgeFunctions {
${names.map((name) => `  '${name}': typeof import('../../supabase/functions/${name}/index.ts')`).join('\n')}
}
/** Those that ask a model, which costs money for as long as nobody stops it. */
export type AskingFunction =
${asking.map((name) => `  | '${name}'`).join('\n')}
`,
)

async function generate(): Promise<string> {
  const engine = await openEngine({ snapshot })
  const { columns, keys, routines, folders, announced } = await engine.asOwner(async (db) => ({
    columns: (
      await db.query<Column>(`
        select c.relname as table, a.attname as name, t.typname as type, not a.attnotnull as nullable,
          (not a.attnotnull or a.atthasdef or a.attidentity <> '') as optional
        from pg_attribute a join pg_class c on c.oid = a.attrelid join pg_type t on t.oid = a.atttypid
        where c.relnamespace = 'public'::regnamespace and c.relkind in ('r', 'v') and a.attnum > 0 and not a.attisdropped
        order by c.relname, a.attnum`)
    ).rows,
    keys: (
      await db.query<Key>(`
        select c.conrelid::regclass::text as table, c.conname as name, f.relname as target,
          (select json_agg(a.attname order by k.n) from unnest(c.conkey) with ordinality k (num, n)
            join pg_attribute a on a.attrelid = c.conrelid and a.attnum = k.num) as columns,
          (select json_agg(a.attname order by k.n) from unnest(c.confkey) with ordinality k (num, n)
            join pg_attribute a on a.attrelid = c.confrelid and a.attnum = k.num) as target_columns,
          exists (select from pg_constraint u where u.conrelid = c.conrelid and u.contype in ('p', 'u')
            and u.conkey <@ c.conkey) as unique
        from pg_constraint c join pg_class f on f.oid = c.confrelid
        where c.contype = 'f' and c.connamespace = 'public'::regnamespace and f.relnamespace = 'public'::regnamespace
        order by 1, 2`)
    ).rows,
    routines: (
      await db.query<Routine>(`
        select p.proname as name, p.proargnames as names, p.proargmodes::text[] as modes, p.pronargdefaults as defaults,
          (select json_agg(t.typname order by k.n) from
            unnest(coalesce(p.proallargtypes, p.proargtypes::oid[])) with ordinality k (type, n)
            join pg_type t on t.oid = k.type) as types,
          r.typname as result, rc.relname as result_table, p.proretset as set
        from pg_proc p join pg_type r on r.oid = p.prorettype left join pg_class rc on rc.oid = r.typrelid and rc.relkind = 'r'
        where p.pronamespace = 'public'::regnamespace and r.typname <> 'trigger'
        order by p.proname`)
    ).rows,
    folders: (
      await db.query<{ folder: string }>('select folder from app.file_folders order by folder')
    ).rows,
    announced: (
      await db.query<{ name: string }>(`
        select tablename as name from pg_publication_tables
        where pubname = 'supabase_realtime' and schemaname = 'public' order by 1`)
    ).rows,
  }))
  await engine.close()

  const tables = Map.groupBy(columns, (column) => column.table)
  const lines = [
    stamp,
    'export type Json = string | number | boolean | null | { [key: string]: Json | undefined } | Json[]',
    '/** Folders of stored files that `app.open_folder` has opened; others are closed to everyone. */',
    `export type FileFolder = ${folders.map(({ folder }) => `'${folder}'`).join(' | ')}`,
    '/** Tables of whose changes open pages hear: `app.announce` names them. */',
    `export type AnnouncedTable = ${announced.map(({ name }) => `'${name}'`).join(' | ')}`,
    'export type Database = {',
    '  public: {',
    '    Tables: {',
  ]
  const field = (name: string, optional: boolean, type: string) =>
    `${name}${optional ? '?' : ''}: ${type}`
  for (const [table, own] of tables) {
    const typed = own.map((c) => ({ ...c, text: typeOf(c.type) + (c.nullable ? ' | null' : '') }))
    lines.push(
      `      ${table}: {`,
      `        Row: { ${typed.map((c) => field(c.name, false, c.text)).join('; ')} }`,
      `        Insert: { ${typed.map((c) => field(c.name, c.optional, c.text)).join('; ')} }`,
      `        Update: { ${typed.map((c) => field(c.name, true, c.text)).join('; ')} }`,
      '        Relationships: [',
      ...keys
        .filter((key) => key.table === table)
        .map(
          (key) =>
            `          { foreignKeyName: '${key.name}'; columns: ${JSON.stringify(key.columns)}; isOneToOne: ${key.unique}; ` +
            `referencedRelation: '${key.target}'; referencedColumns: ${JSON.stringify(key.target_columns)} },`,
        ),
      '        ]',
      '      }',
    )
  }
  lines.push('    }', '    Views: Record<never, never>', '    Functions: {')
  for (const routine of routines) {
    const all = (routine.types ?? []).map((type, i) => ({
      name: routine.names?.[i] ?? '',
      type: typeOf(type),
      mode: routine.modes?.[i] ?? 'i',
    }))
    const inputs = all.filter((arg) => arg.mode === 'i')
    const outputs = all.filter((arg) => arg.mode === 't' || arg.mode === 'o')
    const row = routine.result_table
      ? `Database['public']['Tables']['${routine.result_table}']['Row']`
      : outputs.length > 0
        ? `{ ${outputs.map((arg) => field(arg.name, false, arg.type)).join('; ')} }`
        : typeOf(routine.result)
    const args = inputs.map((arg, i) =>
      field(arg.name, i >= inputs.length - routine.defaults, arg.type),
    )
    lines.push(
      `      ${routine.name}: { Args: ${args.length > 0 ? `{ ${args.join('; ')} }` : 'Record<PropertyKey, never>'}; ` +
        `Returns: ${row}${routine.set ? '[]' : ''} }`,
    )
  }
  lines.push(
    '    }',
    '    Enums: Record<never, never>',
    '    CompositeTypes: Record<never, never>',
    '  }',
    '}',
    '',
  )
  return lines.join('\n')
}
