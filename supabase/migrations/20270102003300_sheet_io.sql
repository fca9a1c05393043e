-- Spreadsheets and what lies outside them: large files, webhooks, programs with a key, enrichment.

-- ---------------------------------------------------------------- large changes

-- Rows that are stored but not there yet. Adding 50,000 takes longer than one statement may, so that they come
-- in parts, which nobody sees until the last call publishes them all at once.
create table app.unpublished_rows (
  id uuid primary key,
  change_id uuid not null,
  staged_by uuid
);
create index on app.unpublished_rows (change_id);

-- A change whose answer was lost is sent again, but happens once.
create table app.published_changes (id uuid primary key, published_at timestamptz not null default now());

create function app.unpublished_ids() returns setof uuid
language sql stable security definer set search_path = '' as 'select id from app.unpublished_rows';
create function app.is_all_published() returns boolean
language sql stable security definer set search_path = '' as 'select not exists (select from app.unpublished_rows)';
grant execute on function app.unpublished_ids(), app.is_all_published() to authenticated;

-- Mostly there are none, which is asked once for a whole list.
create policy published on public.database_rows as restrictive to authenticated
  using ((select app.is_all_published()) or id not in (select app.unpublished_ids()));

-- Open windows and webhooks hear of them when they are published.
create or replace function app.tell_sheet_change() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if current_setting('app.is_staging', true) = 'on' then return null; end if;
  with told as (
    insert into public.sheet_changes (database_id, row_ids, writer)
    select r.database_id, case when count(*) <= 1000 then array_agg(r.id) end, coalesce(current_setting('app.writer', true), '')
    from changed_rows r where r.database_id in (select database_id from public.sheet_databases)
    group by r.database_id returning database_id
  )
  delete from public.sheet_changes c using told t
  where c.database_id = t.database_id and c.created_at < now() - interval '1 hour';
  return null;
end $$;

-- Stores a part of a change's new rows, and counts those that wait to be published. Sent again after a lost
-- answer, some may be there already.
create function public.stage_table_rows(p_database_id uuid, p_change_id uuid, p_rows jsonb) returns bigint
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_table_editor(p_database_id);
  perform set_config('app.is_staging', 'on', true);
  with added as (
    insert into public.database_rows (id, database_id, data, position, created_by)
    select r.id, p_database_id, r.data, coalesce(r.place, r.n), auth.uid() from app.unpack_rows(p_rows, false) r
    on conflict (id) do nothing returning id
  )
  insert into app.unpublished_rows (id, change_id, staged_by) select id, p_change_id, auth.uid() from added;
  perform set_config('app.is_staging', '', true);
  -- Should the window go away before the last part.
  perform public.schedule_work('gridmere-abandoned', jsonb_build_object('change_id', p_change_id),
    now() + interval '2 hours', p_change_id::text);
  return (select count(*) from app.unpublished_rows where change_id = p_change_id);
end $$;
select app.offer('public.stage_table_rows(uuid, uuid, jsonb)', 'authenticated');

-- Publishes the staged rows together with the rest of their change, whole or not at all.
create function public.publish_table_change(
  p_database_id uuid, p_change_id uuid, p_count bigint, p_change jsonb default '{}', p_writer text default ''
) returns void language plpgsql security definer set search_path = '' as $$
declare v_ids uuid[];
begin
  perform app.require_table_editor(p_database_id);
  insert into app.published_changes (id) values (p_change_id) on conflict do nothing;
  if not found then return; end if;
  delete from app.published_changes where published_at < now() - interval '7 days';
  with published as (
    delete from app.unpublished_rows where change_id = p_change_id and staged_by is not distinct from auth.uid() returning id
  )
  select array_agg(p.id order by r.position, r.id) into v_ids
  from published p join public.database_rows r on r.id = p.id and r.database_id = p_database_id;
  if coalesce(cardinality(v_ids), 0) <> p_count then
    raise exception 'A part of this change is missing, so nothing was changed.' using errcode = '40001';
  end if;
  perform public.change_table(p_database_id, p_change, p_writer);
  insert into public.sheet_changes (database_id, row_ids, writer)
  select p_database_id, case when p_count <= 1000 then v_ids end, coalesce(p_writer, '')
  from public.sheet_databases where database_id = p_database_id;
  perform app.tell_rows(p_database_id, 'row.created', v_ids);
end $$;
select app.offer('public.publish_table_change(uuid, uuid, bigint, jsonb, text)', 'authenticated');

-- Removes some of the rows that were never published; false when none are left.
create function public.drop_unpublished_rows(p_change_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
declare v_count bigint;
begin
  perform set_config('app.is_staging', 'on', true);
  with gone as (
    delete from app.unpublished_rows where id in (
      select id from app.unpublished_rows where change_id = p_change_id limit 2500) returning id
  )
  delete from public.database_rows where id in (select id from gone);
  get diagnostics v_count = row_count;
  perform set_config('app.is_staging', '', true);
  return v_count > 0;
end $$;
select app.offer('public.drop_unpublished_rows(uuid)', 'service_role');

-- ---------------------------------------------------------------- rows as other systems read them

-- A table's stored columns under the names that other systems use. Of two with the same name, the second
-- one goes by its id.
create function app.readable_columns(p_database_id uuid)
returns table (id text, key text, type text, names jsonb) language sql stable security definer set search_path = '' as $$
  select p.id::text,
    case when row_number() over (partition by p.name order by p.position, p.id) = 1 then p.name else p.id::text end,
    p.type,
    (select coalesce(jsonb_object_agg(o ->> 'id', o ->> 'name'), '{}')
     from jsonb_array_elements(case jsonb_typeof(p.options -> 'options') when 'array' then p.options -> 'options' else '[]' end) o
     where o ->> 'id' is not null)
  from public.database_properties p
  where p.database_id = p_database_id and p.type not in ('formula', 'rollup')
$$;

-- Choices by their names, and days as days.
create function app.readable_cell(p_type text, p_names jsonb, p_cell jsonb) returns jsonb
language sql immutable set search_path = '' as $$
  select case
    when p_cell is null then 'null'
    when p_type = 'select' then coalesce(p_names -> (p_cell #>> '{}'), p_cell)
    when p_type = 'multiselect' and jsonb_typeof(p_cell) = 'array' then (
      select coalesce(jsonb_agg(coalesce(p_names -> c.id, to_jsonb(c.id)) order by c.n), '[]')
      from jsonb_array_elements_text(p_cell) with ordinality c (id, n))
    when p_type = 'date' and (p_cell #>> '{}') ~ '^\d{4}-\d\d-\d\dT00:00(:00(\.0+)?)?Z$' then to_jsonb(left(p_cell #>> '{}', 10))
    else p_cell
  end
$$;

-- Rows in their order: the ones named, or those after a place. Columns that are worked out aren't among them.
create function public.read_records(
  p_database_id uuid, p_ids uuid[] default null, p_changed_after timestamptz default null,
  p_after_position double precision default null, p_after_id uuid default null, p_count integer default 100
) returns jsonb language sql stable security definer set search_path = '' as $$
  with columns as materialized (select * from app.readable_columns(p_database_id))
  select coalesce(jsonb_agg(jsonb_build_object('id', r.id, 'values', r.readable, 'position', r.position,
    'created_at', r.created_at, 'updated_at', r.updated_at) order by r.position, r.id), '[]')
  from (
    select r.*, (select coalesce(jsonb_object_agg(c.key, app.readable_cell(c.type, c.names, r.data -> c.id)), '{}') from columns c) as readable
    from (
      select * from public.database_rows r
      where r.database_id = p_database_id
        and (p_ids is null or r.id = any (p_ids))
        and (p_changed_after is null or r.updated_at > p_changed_after)
        and (p_after_id is null or (r.position, r.id) > (p_after_position, p_after_id))
        and not exists (select from app.unpublished_rows u where u.id = r.id)
      order by r.position, r.id limit p_count
    ) r
  ) r
$$;
select app.offer('public.read_records(uuid, uuid[], timestamptz, double precision, uuid, integer)', 'service_role');

-- ---------------------------------------------------------------- webhooks

-- Tells a tab's webhooks of rows. A small change brings the values along; of a large one they hear the ids, in
-- parts of 5,000, since an import must not send 50,000 messages.
create function app.tell_rows(p_database_id uuid, p_event text, p_ids uuid[], p_values jsonb default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_workspace_id uuid;
  v_count constant integer := coalesce(cardinality(p_ids), 0);
  v_data jsonb;
begin
  select workspace_id into v_workspace_id from public.gridmere_webhooks
  where database_id = p_database_id and enabled and p_event = any (events) limit 1;
  if v_workspace_id is null or v_count = 0 then return; end if;
  for v_from in 1 .. v_count by 5000 loop
    v_data := jsonb_build_object('table_id', p_database_id, 'row_count', v_count,
      'row_ids', to_jsonb(p_ids[v_from : v_from + 4999]));
    if v_count <= 100 then
      v_data := v_data || jsonb_build_object('rows', coalesce(p_values, public.read_records(p_database_id, p_ids)));
    end if;
    perform app.tell_webhooks('gridmere', v_workspace_id, p_event, v_data, jsonb_build_object('database_id', p_database_id));
  end loop;
end $$;

-- Hangs on the table itself, so that no writer is missed: people, programs, other apps.
create function app.tell_row_webhooks() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_event constant text := case tg_op when 'INSERT' then 'row.created' when 'UPDATE' then 'row.updated' else 'row.deleted' end;
  v_table uuid;
  v_ids uuid[];
begin
  if current_setting('app.is_staging', true) = 'on' then return null; end if;
  for v_table in select distinct database_id from public.gridmere_webhooks where enabled and v_event = any (events) loop
    if tg_op = 'UPDATE' then
      -- A row that only moves holds what it held.
      select array_agg(n.id order by n.position, n.id) into v_ids from changed_rows n join former_rows o using (id)
      where n.database_id = v_table and n.data is distinct from o.data;
    else
      select array_agg(id order by position, id) into v_ids from changed_rows where database_id = v_table;
    end if;
    perform app.tell_rows(v_table, v_event, v_ids, case when tg_op = 'DELETE' then '[]'::jsonb end);
  end loop;
  return null;
end $$;
create trigger tell_webhooks_added after insert on public.database_rows referencing new table as changed_rows
  for each statement execute function app.tell_row_webhooks();
create trigger tell_webhooks_changed after update on public.database_rows
  referencing new table as changed_rows old table as former_rows
  for each statement execute function app.tell_row_webhooks();
create trigger tell_webhooks_removed after delete on public.database_rows referencing old table as changed_rows
  for each statement execute function app.tell_row_webhooks();

-- ---------------------------------------------------------------- enrichment

-- Each start is a run: its jobs are counted, paid and stopped together.
alter table public.enrichment_jobs
  add column run_id uuid not null default gen_random_uuid(),
  add column cost_usd numeric not null default 0;
create index on public.enrichment_jobs (run_id, status);

create function public.start_enrichment(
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
  select r.database_id, r.id, p.id, p_source_type, p_request, v_run_id, auth.uid()
  from public.database_rows r join public.database_properties p on p.database_id = r.database_id
  where r.database_id = p_database_id and p.id = p_property_id and r.id = any (p_row_ids)
    and not exists (select from public.enrichment_jobs j
      where j.row_id = r.id and j.property_id = p.id and j.status in ('pending', 'running'));
  get diagnostics v_count = row_count;
  return jsonb_build_object('run_id', v_run_id, 'count', v_count);
end $$;
select app.offer('public.start_enrichment(uuid, uuid, text, jsonb, uuid[])', 'authenticated');

-- Whatever waits is worked on, whether it is new or to be tried again.
create function app.queue_enrichment() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('gridmere-enrichment', jsonb_build_object('database_id', database_id, 'lane', database_id))
  from changed_jobs where status = 'pending' group by database_id;
  return null;
end $$;
create trigger queue_added after insert on public.enrichment_jobs referencing new table as changed_jobs
  for each statement execute function app.queue_enrichment();
create trigger queue_retried after update on public.enrichment_jobs referencing new table as changed_jobs
  for each statement execute function app.queue_enrichment();

-- Hands out the next jobs of a table, also those whose worker has disappeared.
create function public.claim_enrichment(p_database_id uuid, p_count integer) returns setof public.enrichment_jobs
language sql security definer set search_path = '' as $$
  update public.enrichment_jobs set status = 'running', started_at = now() where id in (
    select j.id from public.enrichment_jobs j join public.database_rows r on r.id = j.row_id
    where j.database_id = p_database_id
      and (j.status = 'pending' or j.status = 'running' and j.started_at < now() - interval '10 minutes')
    order by j.created_at, r.position, j.id limit p_count for update of j skip locked
  ) returning *
$$;
select app.offer('public.claim_enrichment(uuid, integer)', 'service_role');

-- How far a run is, over all of its jobs.
create function public.enrichment_progress(p_run_id uuid) returns jsonb
language sql stable set search_path = '' as $$
  select jsonb_build_object('total', count(*),
    'waiting', count(*) filter (where status in ('pending', 'running')),
    'completed', count(*) filter (where status = 'completed'), 'failed', count(*) filter (where status = 'failed'),
    'credits', coalesce(sum(credits), 0), 'cost_usd', coalesce(sum(cost_usd), 0),
    'reason', mode() within group (order by error_message))
  from public.enrichment_jobs where run_id = p_run_id
$$;
select app.offer('public.enrichment_progress(uuid)', 'authenticated');
