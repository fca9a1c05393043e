import type { Engine } from '../../backend/engine/engine.ts'
import { quoted } from '../../backend/engine/engine.ts'

interface Column {
  table: string
  name: string
  type: string
}

const columns = `
  select format('%I.%I', n.nspname, c.relname) as table, a.attname as name, format_type(a.atttypid, null) as type
  from pg_class c join pg_namespace n on n.oid = c.relnamespace join pg_attribute a on a.attrelid = c.oid
  where c.relkind = 'r' and n.nspname in ('app', 'public') and a.attnum > 0 and not a.attisdropped and a.attgenerated = ''
    and a.atttypid in ('text'::regtype, 'text[]'::regtype, 'json'::regtype, 'jsonb'::regtype)
    -- What is sealed stays as it was written.
    and c.relname <> 'inkseal_audit_trail'
  order by 1, a.attnum`

/** Newsletters that were approved as they are. */
const approved = `
  create temp table still_approved on commit drop as
  select a.id from public.heraldo_approvals a join public.heraldo_campaigns c on c.id = a.campaign_id
  where a.approved_digest = app.heraldo_reviewed_digest(c)`
const stillApproved = `
  update public.heraldo_approvals a set approved_digest = app.heraldo_reviewed_digest(c)
  from public.heraldo_campaigns c where c.id = a.campaign_id and a.id in (select id from still_approved)`

/**
 * Pictures that everyone may see are kept under their whole address, that of this machine. Lets those of the copy
 * lead to the project, where their files will lie. Addresses elsewhere stay as they are.
 */
export async function moveAddresses(
  source: Engine,
  own: readonly string[],
  project: string,
): Promise<void> {
  const origins = own.map((address) =>
    new URL(address).origin.replace(/[.\\+*?^$()[\]{}|]/g, '\\$&'),
  )
  // The port of this machine can be another at each start.
  const hosts = ['https?://(?:127\\.0\\.0\\.1|localhost)(?::\\d+)?', ...origins].join('|')
  const params = [`(?:${hosts})(?=/storage/v1/object/public/)`, project.replace(/\/+$/, '')]
  const { rows } = await source.asOwner((db) => db.query<Column>(columns))
  await source.asOwner(async (db) => {
    await db.exec(`set local session_replication_role = replica; ${approved}`)
    for (const [table, all] of Map.groupBy(rows, (column) => column.table)) {
      const changes = all.map(
        ({ name, type }) =>
          `${quoted(name)} = regexp_replace(${quoted(name)}::text, $1, $2, 'g')::${type}`,
      )
      const found = all.map(({ name }) => `${quoted(name)}::text ~ $1`)
      await db.query(
        `update ${table} set ${changes.join(', ')} where ${found.join(' or ')}`,
        params,
      )
    }
    await db.exec(stillApproved)
  })
}
