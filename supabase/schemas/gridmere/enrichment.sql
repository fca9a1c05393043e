create or replace function public.start_enrichment(
  p_database_id uuid, p_property_id uuid, p_source_type text, p_request jsonb, p_row_ids uuid[]
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_run_id constant uuid := gen_random_uuid();
  v_count integer;
begin
  perform app.require_table_editor(p_database_id);
  if cardinality(p_row_ids) > 5000 then
    raise exception 'At most 5,000 rows can be enriched at once.' using errcode = 'PT422';
  end if;
  insert into public.enrichment_jobs (database_id, row_id, property_id, source_type, request, run_id, created_by)
  -- With what stands in the cell now: what people write there meanwhile stays.
  select r.database_id, r.id, p.id, p_source_type,
    p_request || jsonb_build_object('before', coalesce(r.data -> p.id::text, 'null')), v_run_id, auth.uid()
  from public.database_rows r join public.database_properties p on p.database_id = r.database_id
  where r.database_id = p_database_id and p.id = p_property_id and r.id = any (p_row_ids)
    and not exists (select from public.enrichment_jobs j
      where j.row_id = r.id and j.property_id = p.id and j.status in ('pending', 'running'));
  get diagnostics v_count = row_count;
  return jsonb_build_object('run_id', v_run_id, 'count', v_count);
end $$;
select app.offer('public.start_enrichment(uuid,uuid,text,jsonb,uuid[])', 'authenticated');

-- Whatever waits is worked on, whether it is new or to be tried again.
create or replace function app.queue_enrichment() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('gridmere-enrichment', jsonb_build_object('database_id', database_id, 'lane', database_id))
  from changed_jobs where status = 'pending' group by database_id;
  return null;
end $$;

-- Hands out the next jobs of a table, also those whose worker has disappeared: they were begun before whoever works on the
-- table now.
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

-- How far a run is, over all of its jobs.
create or replace function public.enrichment_progress(p_run_id uuid) returns jsonb
language sql stable set search_path = '' as $$
  select jsonb_build_object('total', count(*),
    'waiting', count(*) filter (where status in ('pending', 'running')),
    'completed', count(*) filter (where status = 'completed'), 'failed', count(*) filter (where status = 'failed'),
    'credits', coalesce(sum(credits), 0), 'cost_usd', coalesce(sum(cost_usd), 0),
    'reason', mode() within group (order by error_message))
  from public.enrichment_jobs where run_id = p_run_id
$$;
select app.offer('public.enrichment_progress(uuid)', 'authenticated');
