/*
 * Fills a database folder with a large helpdesk and makes clients for its agents. The ids of
 * workspace and agents are drawn once when the module loads, so whoever imports them in the same
 * process means the same rows that fillDesk wrote. Filling comes first and closes the engine, then
 * a backend can be started on the folder, and agentAt signs tokens with the secret that fillDesk
 * left in its settings.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createClient } from '@supabase/supabase-js'
import { sign } from 'hono/jwt'
import { migratedSnapshot } from '../../../backend/engine/migratedSnapshot.ts'
import { openEngine } from '../../../backend/engine/openEngine.ts'
import type { Database } from '../../../src/lib/database.generated.ts'

/**
 * A quarter of this is the number of customers, so it should be a multiple of 4 to give whole
 * numbers in the SQL below.
 */
export const tickets = Number(process.env.TICKETS ?? 200_000)
const secret = 'a secret for a bench, long enough to sign with'
export const workspace = crypto.randomUUID()
/** The first one set up the helpdesk. */
export const agents: string[] = Array.from({ length: 15 }, () => crypto.randomUUID())
const [ann = ''] = agents

/** Years of a busy helpdesk: five messages for each ticket, and two thousand tickets that aren't closed. */
export async function fillDesk(data: string) {
  await mkdir(data, { recursive: true })
  await writeFile(join(data, 'settings.env'), `SECRET=${secret}\n`)
  const engine = await openEngine({
    folder: join(data, 'database'),
    snapshot: await migratedSnapshot(),
    ownerLimit: Infinity,
  })
  const people = agents.map((id) => `('${id}', '${id}@example.com', now())`)
  await engine.asOwner(async (db) => {
    // The users, workspace, members and routing rule go in with triggers working. From the replica
    // setting on, ordinary triggers and foreign key checks are off until the transaction ends,
    // which makes the bulk inserts quick but leaves it to this SQL that the references fit. They
    // do because ids are computed from names: of 200,000 tickets, ticket 1 points to md5('c2'),
    // and 1 + n % 50000 stays within the 50,000 contacts. Tickets above 198,000 are open. They lie
    // five minutes apart, so the oldest is about 694 days old.
    await db.exec(`
      insert into auth.users (id, email, email_confirmed_at) values ${people.join()};
      insert into public.workspaces (id, name, created_by) values ('${workspace}', 'Northwind', '${ann}');
      insert into public.workspace_members (workspace_id, user_id, role)
      select '${workspace}', id, 'editor' from auth.users where id <> '${ann}';
      insert into public.assistra_routing_rules (workspace_id, name, agent_ids)
      values ('${workspace}', 'Everybody in turn', '{${agents.join()}}');
      set local session_replication_role = replica;
      insert into public.assistra_contacts (id, workspace_id, name, email)
      select md5('c' || n)::uuid, '${workspace}', 'Customer ' || n, 'customer' || n || '@example.com'
      from generate_series(1, ${tickets / 4}) n;
      insert into public.assistra_tickets
        (id, workspace_id, ticket_number, subject, status, contact_id, assignee_id, waiting_since, created_at, updated_at, resolved_at, closed_at)
      select md5('t' || n)::uuid, '${workspace}', n, 'Question about order ' || n % 9973,
        case when n > ${tickets} - 2000 then 'open' else 'closed' end, md5('c' || 1 + n % ${tickets / 4})::uuid, '${ann}',
        case when n > ${tickets} - 2000 then at end, at, at,
        case when n <= ${tickets} - 2000 then at + interval '5 hours' end, case when n <= ${tickets} - 2000 then at + interval '5 hours' end
      from (select n, now() - (${tickets} - n) * interval '5 minutes' as at from generate_series(1, ${tickets}) n) t;
      insert into app.assistra_numbers values ('${workspace}', ${tickets});`)
    // Goes through the tickets in parts of 20,000, so one statement writes 100,000 messages rather
    // than a million at once. Of the five for a ticket, 1, 3 and 5 come from the customer and 2
    // and 4 from an agent, a minute apart. The words and numbers vary with n and m, so the bodies
    // aren't all alike.
    for (let from = 1; from <= tickets; from += 20_000) {
      await db.exec(`insert into public.assistra_messages (workspace_id, ticket_id, body, sender_type, created_at)
        select '${workspace}', md5('t' || n)::uuid,
          'Hello, this is about my order ' || n || '. The ' || (array['lamp','chair','desk','shelf','sofa'])[1 + n % 5] || ' number ' || n * m % 99991 || ' did not arrive.',
          case m % 2 when 0 then 'agent' else 'customer' end, now() - (${tickets} - n) * interval '5 minutes' + m * interval '1 minute'
        from generate_series(${from}, ${from + 19_999}) n, generate_series(1, 5) m`)
    }
  })
  // After so many inserts the planner needs new statistics, or it would plan for tables that are
  // still small.
  await engine.asOwner((db) => db.exec('analyze'))
  await engine.close()
}

/** An agent who is signed in. */
export async function agentAt({ url, anonKey }: { url: string; anonKey: string }, id = ann) {
  // The token stands in for a sign-in, which these users couldn't do as they were inserted without
  // a password. It is accepted because the backend reads the same secret from settings.env.
  const claims = { sub: id, role: 'authenticated', aud: 'authenticated' }
  // Two hours from now, in seconds as JWT wants it.
  const exp = Math.floor(Date.now() / 1000) + 7200
  const token = await sign({ ...claims, email: `${id}@example.com`, exp }, secret, 'HS256')
  return createClient<Database>(url, anonKey, { accessToken: async () => token })
}
