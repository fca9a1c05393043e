import assert from 'node:assert/strict'
import type postgres from 'postgres'
import { hashPassword, passwordMatches } from '../../backend/auth/passwords.ts'
import { migratedSnapshot } from '../../backend/engine/migratedSnapshot.ts'
import { openEngine } from '../../backend/engine/openEngine.ts'
import { fillOffice } from '../bench/parts/fillOffice.ts'
import { moveAccounts } from './moveAccounts.ts'
import { moveAddresses } from './moveAddresses.ts'
import { moveRows } from './moveRows.ts'
import { requireOpenProject, shutProject } from './shutProject.ts'

/** What a column can hold is told by its type alone. */
const withoutChecks = `
  do $$ declare v record; begin
    for v in select conrelid::regclass as place, conname from pg_constraint k join pg_class c on c.oid = k.conrelid
      where contype = 'c' and connamespace in ('app'::regnamespace, 'public'::regnamespace)
    loop execute format('alter table %s drop constraint %I', v.place, v.conname); end loop;
  end $$;`

/** A row in every table of every app, with something in each column. */
const everyTable = `
  set local session_replication_role = replica;
  do $$ declare v text; begin
    for v in
      select format('insert into %s (%s) values (%s)', c.oid::regclass, string_agg(quote_ident(attname), ', '), string_agg(case
        when t.typname = 'uuid' then 'gen_random_uuid()'
        when t.typname = 'date' then '''2024-02-29'''
        when t.typname ~ '^time' then '''2024-02-29 23:59:59.123456'''
        when t.typname ~ '^json' then quote_literal('{"a": [1.10, "Zoë \\"1\\" \\\\ \\n", null], "n": 12345678901234567890.5}')
        when t.typname = 'interval' then '''1 day 02:03'''
        when t.typname = 'bytea' then '''\\x00ff'''
        when t.typcategory = 'A' then '''{}'''
        when t.typcategory = 'B' then 'true'
        when t.typcategory = 'N' then '1'
        else quote_literal(E'Zoë "1" \\\\ \\n') end, ', '))
      from pg_class c join pg_attribute a on a.attrelid = c.oid join pg_type t on t.oid = a.atttypid
      where c.relkind = 'r' and c.relnamespace in ('app'::regnamespace, 'public'::regnamespace)
        and a.attnum > 0 and not a.attisdropped and a.attgenerated = '' and a.attidentity = ''
      group by c.oid
    loop execute v; end loop;
  end $$;`

const picture = 'http://127.0.0.1:4321/storage/v1/object/public/avatars/a.webp'

/** A data folder in which every table is used arrives whole, and its people sign in as before. */
export async function checkMove(target: postgres.Sql): Promise<void> {
  const source = await openEngine({ snapshot: await migratedSnapshot() })
  const hash = await hashPassword('Correct-horse-9')
  try {
    await fillOffice(source, 5, 30)
    await source.asOwner(async (db) => {
      await db.exec(withoutChecks)
      await db.exec(everyTable)
      await db.exec(`select nextval('app.audit_number')`)
      await db.query('update auth.users set encrypted_password = $1', [hash])
      await db.query('update public.profiles set avatar_url = $1', [picture])
      await db.query('update public.heraldo_campaigns set content = to_jsonb($1::text)', [picture])
      await db.exec(`update public.heraldo_approvals a
        set campaign_id = c.id, approved_digest = app.heraldo_reviewed_digest(c) from public.heraldo_campaigns c`)
    })
    await target.unsafe(withoutChecks)

    const moved: string[] = []
    const move = async () => {
      await requireOpenProject(target)
      await moveAddresses(source, [], 'https://project.example.com/')
      await moveAccounts(source, target)
      await moveRows(source, target, (line) => moved.push(line))
    }
    await move()
    assert(moved.includes('public.database_rows: 10,001 rows'), 'The move lost rows.')
    const count = moved.length
    // Broken off before the last table, it goes on there.
    await target`delete from public.due_work`
    await move()
    assert.deepEqual(moved.slice(count), [moved.at(-1)], 'A second move wrote rows again.')

    const numbers = `select sequencename, last_value::int from pg_sequences where last_value > 0 order by 1`
    const { rows } = await source.asOwner((db) => db.query(numbers))
    assert.deepEqual([...(await target.unsafe(numbers))], rows, 'New rows would get old numbers.')
    const [found] = await target`select encrypted_password as password, avatar_url as picture,
        approved_digest = app.heraldo_reviewed_digest(c) as is_approved
      from auth.users, public.profiles, public.heraldo_approvals, public.heraldo_campaigns c limit 1`
    assert(await passwordMatches('Correct-horse-9', found!.password), 'A password was lost.')
    assert.equal(found!.picture, picture.replace(/^.*:4321/, 'https://project.example.com'))
    assert(found!.is_approved, 'A newsletter has to be approved again.')
    await shutProject(target)
    await assert.rejects(requireOpenProject(target), /would be lost/)
  } finally {
    await source.close()
  }
}
