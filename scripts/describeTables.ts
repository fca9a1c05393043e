/**
 * Writes one page for each table into `supabase/tables/`: its columns, what happens to its rows and in which order,
 * who may do what with them, and what its app registered for it. All of it is read from the migrated database.
 */
import { globSync } from 'node:fs'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Db } from '../backend/engine/engine.ts'
import { openEngine } from '../backend/engine/openEngine.ts'
import { functionFiles, subjectOf } from './databaseFunctions.ts'
import { sqlStatements } from './sqlStatements.ts'

const root = join(import.meta.dirname, '..')
export const tablePages = join(root, 'supabase/tables')

interface Column {
  table: string
  name: string
  type: string
  isRequired: boolean
  usual: string | null
  /** What people may do with it where a row rule lets them: read, add, change. */
  rights: string
}
interface Rule {
  table: string
  name: string
  command: string
  isLimit: boolean
  roles: string
  seen: string | null
  written: string | null
}
/** Something about a table, as the database defines it. */
interface Definition {
  table: string
  text: string
}
interface Entry extends Definition {
  registry: string
}
interface Routine {
  name: string
  body: string
}

export async function describeTables(snapshot: string): Promise<void> {
  const engine = await openEngine({ snapshot })
  const found = await engine.asOwner(readAll).finally(() => engine.close())
  const { describeTrigger, writersOf } = await readFunctions(found.routines)
  await rm(tablePages, { recursive: true, force: true })
  await mkdir(tablePages, { recursive: true })

  for (const [table, columns] of Map.groupBy(found.columns, (column) => column.table)) {
    const own = <T extends { table: string }>(all: T[]) => all.filter((one) => one.table === table)
    const triggers = own(found.triggers).map(({ text }) => describeTrigger(text))
    const page = [
      `# ${table}`,
      'Written by `npm run types` from the migrated database.',
      '## Columns',
      tableOf(columns),
      ...section('Every row keeps to:', own(found.limits).map(asCode)),
      '## What happens to its rows',
      ...moments.flatMap((moment) => {
        const here = triggers.filter((trigger) => trigger.moment === moment)
        return section(
          `${moment}:`,
          here.map(({ text }, index) => text.replace(/^/, `${index + 1}. `)),
        )
      }),
      ...section(
        'When a row is deleted, of the rows that belong to it:',
        own(found.links).map(asItem),
      ),
      '## Who may do what',
      ...section('With the columns that are named for it above:', own(found.rules).map(ruleText)),
      ...section('Functions that name it to write its rows:', writersOf(table)),
      ...section('## What is registered for it', own(found.entries).map(entryText)),
    ]
    await writeFile(join(tablePages, `${table}.md`), `${page.join('\n\n')}\n`)
  }
}

const section = (title: string, lines: string[]): string[] =>
  lines.length > 0 ? [title, lines.join('\n')] : []
const asItem = ({ text }: Definition) => `- ${text}`
const asCode = ({ text }: Definition) => `- \`${text}\``
const entryText = ({ registry, text }: Entry) => `- \`${registry}\`: ${text}`

function tableOf(columns: Column[]): string {
  const lines = columns.map(({ name, type, isRequired, usual, rights }) =>
    [name, type, isRequired ? 'yes' : '', usual ?? '', rights]
      .map((cell) => cell.replaceAll(/\s+/g, ' ').replaceAll('|', '\\|'))
      .join(' | '),
  )
  return [
    '| Column | Type | Required | Usually | People may |',
    '| --- | --- | --- | --- | --- |',
    ...lines.map((line) => `| ${line} |`),
  ].join('\n')
}

function ruleText({ name, command, isLimit, roles, seen, written }: Rule): string {
  const parts = [seen && `rows with \`${seen}\``, written && `written as \`${written}\``]
  const who = roles === '{-}' ? 'everybody' : roles.slice(1, -1)
  return `- ${who} may ${isLimit ? 'only ' : ''}${command} (${name}): ${parts.filter(Boolean).join(', ')}`
}

/** In the order of PostgreSQL. At each moment the names decide. */
const moments = [
  'Before a statement',
  'Before each row is written',
  'After the statement, for each row',
  'After the statement, once',
  'At the end of the transaction',
] as const

function momentOf(when: string, each: string, isDeferred: boolean): (typeof moments)[number] {
  if (isDeferred) return moments[4]
  if (when === 'BEFORE') return each === 'ROW' ? moments[1] : moments[0]
  return each === 'ROW' ? moments[2] : moments[3]
}

/** What the functions do with tables, and where they stand. */
async function readFunctions(routines: Routine[]) {
  const texts = await readTexts()
  const known = new Map<string, { calls: Set<string>; changes: Set<string> }>()
  for (const { name, body } of routines) {
    const { calls, changes } = known.get(name) ?? { calls: new Set(), changes: new Set() }
    for (const [, called = ''] of body.matchAll(/\b((?:app|public)\.\w+)\s*\(/g)) calls.add(called)
    for (const [, table = ''] of body.matchAll(written)) changes.add(table.replace('public.', ''))
    known.set(name, { calls, changes })
  }
  const changesBy = (name: string, seen = new Set<string>()): string[] => {
    const { calls, changes } = known.get(name) ?? {}
    if (!calls || !changes || seen.has(name)) return []
    seen.add(name)
    return [...changes, ...[...calls].flatMap((called) => changesBy(called, seen))]
  }

  /** When a trigger fires, what it calls, where that stands, and which tables change by it. */
  const describeTrigger = (definition: string) => {
    const [, name, when = '', events = '', between = '', each = '', condition, call = ''] =
      trigger.exec(definition) ?? []
    const called = call.slice(0, call.indexOf('('))
    const changes = [...new Set(changesBy(called))].sort()
    const lines = [
      `**${name}** on ${events.toLowerCase()}: \`${call}\`${condition ? `, when \`${condition}\`` : ''}`,
      texts.get(called),
      changes.length > 0 && `Changes ${changes.join(', ')}.`,
    ]
    const isDeferred = between.includes('INITIALLY DEFERRED')
    return { moment: momentOf(when, each, isDeferred), text: lines.filter(Boolean).join('\n   ') }
  }
  const writersOf = (table: string) =>
    [...known]
      .filter(([, { changes }]) => changes.has(table))
      .map(([name]) => `- \`${name}\` ${texts.get(name)?.match(/\([^()]*\)$/)?.[0] ?? ''}`)
      .sort()
  return { describeTrigger, writersOf }
}

const written = /\b(?:insert into|update|delete from|merge into)\s+((?:app|public)\.\w+)/gi
const trigger =
  /^CREATE (?:CONSTRAINT )?TRIGGER (\S+) (BEFORE|AFTER) (.+?) ON \S+ (.*?)FOR EACH (ROW|STATEMENT)(?: WHEN \((.*)\))? EXECUTE FUNCTION (.*)$/s

/** Where each function stands, after what is said about it there. */
async function readTexts(): Promise<Map<string, string>> {
  const texts = new Map<string, string>()
  for (const file of globSync(functionFiles, { cwd: root }).sort()) {
    const script = await readFile(join(root, file), 'utf8')
    for (const { comment, sql } of sqlStatements(script)) {
      const name = subjectOf(sql)
      if (!name || texts.has(name)) continue
      const said = comment.replaceAll(/^-- ?/gm, '').replaceAll(/\s+/g, ' ')
      texts.set(name, `${said} (${file})`.trim())
    }
  }
  return texts
}

const readAll = async (db: Db) => {
  const read = async <T>(sql: string) => (await db.query<T>(sql)).rows
  const registries = await read<{ name: string }>(`
    select relname as name from pg_class where relnamespace = 'app'::regnamespace and relkind = 'r' order by 1`)
  return {
    columns: await read<Column>(`
      select c.relname as table, a.attname as name, format_type(a.atttypid, a.atttypmod) as type,
        a.attnotnull as "isRequired", pg_get_expr(d.adbin, d.adrelid) as usual,
        concat_ws(', ', case when has_column_privilege('authenticated', c.oid, a.attnum, 'select') then 'read' end,
          case when has_column_privilege('authenticated', c.oid, a.attnum, 'insert') then 'add' end,
          case when has_column_privilege('authenticated', c.oid, a.attnum, 'update') then 'change' end) as rights
      from pg_class c join pg_attribute a on a.attrelid = c.oid left join pg_attrdef d on d.adrelid = c.oid and d.adnum = a.attnum
      where c.relnamespace = 'public'::regnamespace and c.relkind = 'r' and a.attnum > 0 and not a.attisdropped
      order by c.relname, a.attnum`),
    limits: await read<Definition>(`
      select c.relname as table, pg_get_constraintdef(k.oid) as text
      from pg_constraint k join pg_class c on c.oid = k.conrelid
      where c.relnamespace = 'public'::regnamespace and k.contype in ('p', 'u', 'f', 'c', 'x')
      order by c.relname, position(k.contype in 'pufxc'), k.conname`),
    triggers: await read<Definition>(`
      select c.relname as table, pg_get_triggerdef(t.oid) as text from pg_trigger t join pg_class c on c.oid = t.tgrelid
      where not t.tgisinternal and c.relnamespace = 'public'::regnamespace order by c.relname, t.tgname collate "C"`),
    links: await read<Definition>(`
      select t.relname as table, format('those of \`%s\` (%s) %s', c.relname,
          (select string_agg(a.attname, ', ') from pg_attribute a where a.attrelid = c.oid and a.attnum = any (k.conkey)),
          case k.confdeltype when 'c' then 'go with it' when 'n' then 'lose their link' when 'd' then 'get their usual value'
            else 'keep it from being deleted' end) as text
      from pg_constraint k join pg_class c on c.oid = k.conrelid join pg_class t on t.oid = k.confrelid
      where k.contype = 'f' and t.relnamespace = 'public'::regnamespace order by t.relname, k.confdeltype, c.relname`),
    rules: await read<Rule>(`
      select c.relname as table, p.polname as name, not p.polpermissive as "isLimit", p.polroles::regrole[]::text as roles,
        case p.polcmd when 'r' then 'read' when 'a' then 'add' when 'w' then 'change' when 'd' then 'delete' else 'do everything' end as command,
        pg_get_expr(p.polqual, p.polrelid) as seen, pg_get_expr(p.polwithcheck, p.polrelid) as written
      from pg_policy p join pg_class c on c.oid = p.polrelid where c.relnamespace = 'public'::regnamespace
      order by c.relname, position(p.polcmd in '*rawd'), p.polname`),
    // Without people's data, what these hold is what apps have said of themselves, each table by its name.
    entries: await read<Entry>(
      registries
        .map(
          ({ name }) => `
            select c.relname as table, 'app.${name}' as registry, format('\`%s\`', to_jsonb(r)) as text from app.${name} r join pg_class c
            on c.relnamespace = 'public'::regnamespace and c.relkind = 'r' and exists (
              select from jsonb_each_text(to_jsonb(r)) f where f.value in (c.relname, 'public.' || c.relname))`,
        )
        .join(' union all ')
        .concat(
          ` union all select tablename, pubname, 'open windows hear of its changes' from pg_publication_tables`,
        ),
    ),
    routines: await read<Routine>(`
      select n.nspname || '.' || p.proname as name, p.prosrc as body from pg_proc p join pg_namespace n on n.oid = p.pronamespace
      where n.nspname in ('app', 'public')`),
  }
}
