import type postgres from 'postgres'

/** Refuses a project in which people work already: a second move would take back what they have changed since. */
export async function requireOpenProject(target: postgres.Sql): Promise<void> {
  const [found] = await target.unsafe<{ there: boolean; note: string | null }[]>(
    `select to_regclass('public.workspaces') is not null as there,
       obj_description(to_regnamespace('app'), 'pg_namespace') as note`,
  )
  if (!found?.there) throw new Error('The project has no tables yet: push the migrations first.')
  if (found.note)
    throw new Error(`${found.note} What people have changed there since would be lost.`)
}

/** Notes that a move is finished, where everyone who looks at the database finds it. */
export const shutProject = (target: postgres.Sql) =>
  target.unsafe(
    `do $$ begin
       execute format('comment on schema app is %L', format('A data folder was moved here on %s.', current_date));
     end $$`,
  )
