import { copyFile, mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { startBackend } from '../startBackend.ts'
import { migrate } from './migrate.ts'
import { openEngine } from './openEngine.ts'

const migrations = join(import.meta.dirname, '../../supabase/migrations')
/** What the database works out of other rows, and may do anew. */
const workedOut = ['updated_at', 'outstanding_balance']
const ann = {
  sub: '00000000-0000-4000-8000-000000000001',
  email: 'ann@example.com',
  role: 'authenticated',
}

it('keeps what people had before the newest migrations, and goes on with it', async () => {
  const [data, earlier] = await Promise.all(
    ['data-', 'migrations-'].map((name) => mkdtemp(join(tmpdir(), name))),
  )
  const files = (await readdir(migrations)).filter((file) => file < '20270103001941')
  await Promise.all(files.map((file) => copyFile(join(migrations, file), join(earlier!, file))))
  const folder = join(data!, 'database')

  const before = await openEngine({ folder })
  await migrate(before, earlier!)
  const rows = await readFile(
    join(import.meta.dirname, '../../tests/ground/earlierData.sql'),
    'utf8',
  )
  await before.asOwner((db) => db.exec(rows))
  await before.asOwner((db) =>
    db.exec(`create table app.kept (name text, row jsonb);
      do $$ declare t text; begin
        for t in select format('public.%I', relname) from pg_class where relnamespace = 'public'::regnamespace and relkind = 'r'
        loop execute format('insert into app.kept select %L, to_jsonb(r) from %s r', t, t); end loop;
      end $$`),
  )
  // A year typed wrong, as pages once let it through.
  await before.asOwner((db) =>
    db.exec(
      `insert into public.pages (workspace_id, title, archived_at) select id, 'Far', '12027-02-03' from public.workspaces`,
    ),
  )
  await before.close()

  const backend = await startBackend({ data, port: 0, env: {}, log: () => {} })
  await backend.close()

  const after = await openEngine({ folder })
  const lost = await after.asOwner(async (db) => {
    const { rows: kept } = await db.query<{ name: string; count: number }>(
      'select name, count(*)::int from app.kept group by name',
    )
    expect(kept.length).toBeGreaterThan(20)
    const found = await Promise.all(
      kept.map(async ({ name }) => {
        const { rows } = await db.query(
          `select name, row from app.kept k where name = $1
           and not exists (select from ${name} r where to_jsonb(r) @> jsonb_strip_nulls(k.row) - $2::text[])`,
          [name, workedOut],
        )
        return rows
      }),
    )
    return found.flat()
  })
  expect(lost).toEqual([])
  await after.asOwner((db) => db.exec(`update public.pages set title = 'Near' where title = 'Far'`))

  const paid = await after.as({ role: 'authenticated', claims: ann }, async (db) => {
    const { rows } = await db.query(`select i.amount_due, i.status from public.ledgra_invoices i,
      lateral public.ledgra_record_payment('invoice', i.id, '{"amount": 261.5}')`)
    expect(rows).toMatchObject([{ status: 'partial' }])
    return (await db.query('select amount_due::float8, status from public.ledgra_invoices')).rows
  })
  expect(paid).toEqual([{ amount_due: 0, status: 'paid' }])
  await after.close()
  await Promise.all([data!, earlier!].map((folder) => rm(folder, { recursive: true })))
})
