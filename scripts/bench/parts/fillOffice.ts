/*
 * Writes the users, one workspace and its members with queries of its own, then runs an SQL script
 * for the rest of the data. All of it happens in one call as the owner, in this order, because the
 * script is given the id of the new workspace and of its owner.
 */
import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Engine } from '../../../backend/engine/engine.ts'

/** A company with this many people and a year's data, or so many times less; gives the people's ids. */
export async function fillOffice(engine: Engine, people: number, less = 1): Promise<string[]> {
  const ids = Array.from({ length: people }, () => randomUUID())
  const script = await readFile(join(import.meta.dirname, 'officeData.sql'), 'utf8')
  await engine.asOwner(async (db) => {
    await db.query(
      `insert into auth.users (id, email, email_confirmed_at)
       select id, 'person' || n || '@example.com', now() from unnest($1::uuid[]) with ordinality p (id, n)`,
      [ids],
    )
    const { rows } = await db.query<{ id: string }>(
      `insert into public.workspaces (name, created_by) values ('Northwind', $1) returning id`,
      [ids[0]],
    )
    const workspace = rows[0]!.id
    // The list includes the creator too. A membership that exists already is kept as it is.
    await db.query(
      `insert into public.workspace_members (workspace_id, user_id, role)
       select $1, id, 'admin' from unnest($2::uuid[]) id on conflict do nothing`,
      [workspace, ids],
    )
    // The ids carry their SQL quotes here, since they are put into the script as text and not as
    // parameters. The number goes in bare.
    const filled = { workspace: `'${workspace}'`, owner: `'${ids[0]}'`, less: String(less) }
    // The word boundary keeps a longer name that merely begins with one of the three from being
    // replaced.
    await db.exec(
      script.replace(/:(workspace|owner|less)\b/g, (_, name: keyof typeof filled) => filled[name]),
    )
  })
  return ids
}
