-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.claim_enrichment(p_database_id uuid, p_count integer) returns setof public.enrichment_jobs
language sql security definer set search_path = '' as $$
  update public.enrichment_jobs set status = 'running', started_at = now() where id in (
    select j.id from public.enrichment_jobs j join public.database_rows r on r.id = j.row_id
    where j.database_id = p_database_id
      and (j.status = 'pending' or j.status = 'running' and j.started_at < greatest(now() - interval '10 minutes',
        (select min(updated_at) from public.due_work where kind = 'gridmere-enrichment' and lane = p_database_id::text and status = 'running')))
    order by j.created_at, r.position, j.id limit p_count for update of j skip locked
  ) returning *
$$;

select app.offer('public.claim_enrichment(uuid,integer)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
