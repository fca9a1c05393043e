-- Which tables are lists that several people edit, and by which column.
create table app.kept_lists (list text primary key, scope text not null, parent text not null);

-- What open windows hear of, and what somebody asks for who comes back.
create table public.kept_changes (
  id uuid primary key default gen_random_uuid(),
  list text not null,
  scope_id uuid not null,
  -- Null where there are so many that reading the list again is quicker.
  row_ids uuid[],
  writer text not null default '',
  version bigint not null default pg_current_xact_id()::text::bigint,
  created_at timestamptz not null default now()
);
create index on public.kept_changes (scope_id, list, version);
create index on public.kept_changes (created_at);
select app.lock_table('public.kept_changes');
select app.only_read('public.kept_changes');
select app.announce('public.kept_changes');

-- Changes that arrived, with what came of them, for whoever sends one again because its answer was lost.
alter table app.published_changes rename to stored_changes;
alter table app.stored_changes rename published_at to stored_at;
alter table app.stored_changes add outcome jsonb not null default '{}';
create index on app.stored_changes (stored_at);

drop trigger tell_sheet_added on public.database_rows;
drop trigger tell_sheet_changed on public.database_rows;
drop trigger tell_sheet_removed on public.database_rows;
drop table public.sheet_changes;

-- What was written into the cell, so that whoever asked for it can take it back.
alter table public.enrichment_jobs add column written jsonb;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function change_table(uuid,jsonb,text);

drop function app.tell_sheet_change();

drop function publish_table_change(uuid,uuid,bigint,jsonb,text);

create or replace function app.keep_list(p_table regclass, p_scope text) returns void
language plpgsql set search_path = '' as $$
declare
  v_list constant name := (select relname from pg_class where oid = p_table);
  v_parent constant regclass := (
    select c.confrelid from pg_constraint c join pg_attribute a on a.attrelid = c.conrelid and c.conkey = array[a.attnum]
    where c.conrelid = p_table and c.contype = 'f' and a.attname = p_scope);
begin
  insert into app.kept_lists (list, scope, parent)
  values (v_list, p_scope, (select relname from pg_class where oid = v_parent));
  execute format('create policy %1$I on public.kept_changes for select to authenticated
    using (list = %1$L and exists (select from %2$s where id = scope_id))', v_list, v_parent);
  execute format('create trigger keep_added after insert on %s referencing new table as changed_rows
    for each statement execute function app.note_kept_change(%L)', p_table, p_scope);
  execute format('create trigger keep_changed after update on %s referencing old table as former_rows new table as changed_rows
    for each statement execute function app.note_kept_change(%L)', p_table, p_scope);
  execute format('create trigger keep_removed after delete on %s referencing old table as changed_rows
    for each statement execute function app.note_kept_change(%L)', p_table, p_scope);
end $$;

create or replace function app.note_kept_change() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_left text := '';
begin
  if current_setting('app.is_staging', true) = 'on' then return null; end if;
  if tg_op = 'UPDATE' then
    -- A row that moved to another list is gone from its former one.
    v_left := format(' union all select o.%1$I, o.id from former_rows o join changed_rows n using (id) where o.%1$I <> n.%1$I', tg_argv[0]);
  end if;
  execute format('select app.tell_kept_change(%L, scope_id, array_agg(id), $1)
    from (select %I as scope_id, id from changed_rows%s) r where scope_id is not null group by scope_id', tg_table_name, tg_argv[0], v_left)
  -- What triggers change along with it, the window that wrote doesn't know.
  using case when pg_trigger_depth() = 1 then coalesce(current_setting('app.writer', true), '') else '' end;
  return null;
end $$;

create or replace function app.tell_kept_change(p_list text, p_scope uuid, p_ids uuid[], p_writer text) returns void
language sql security definer set search_path = '' as $$
  insert into public.kept_changes (list, scope_id, row_ids, writer)
  -- Of more rows than that, the whole list is read quicker.
  values (p_list, p_scope, case when cardinality(p_ids) <= 5000 then p_ids end, coalesce(p_writer, ''));
  delete from public.kept_changes where id in (
    select id from public.kept_changes where created_at < now() - interval '8 days' limit 100 for update skip locked)
$$;

create or replace function app.kept_list(p_list text) returns app.kept_lists
language plpgsql stable security definer set search_path = '' as $$
declare v_list app.kept_lists;
begin
  select * into v_list from app.kept_lists where list = p_list;
  if v_list.list is null then raise exception 'There is no such list.' using errcode = '42704'; end if;
  return v_list;
end $$;

grant execute on function app.kept_list(text) to authenticated;

create or replace function app.changed_since(p_list text, p_scope uuid, p_since text, p_writer text) returns jsonb
language sql stable security definer set search_path = '' as $$
  with log as materialized (
    select row_ids from public.kept_changes
    where list = p_list and scope_id = p_scope and version >= split_part(p_since, '@', 1)::bigint
      and (writer = '' or writer <> p_writer)
  )
  select jsonb_build_object(
    'since', pg_snapshot_xmin(pg_current_snapshot())::text || '@' || extract(epoch from now())::bigint,
    'ids', case when split_part(p_since, '@', 2)::bigint > extract(epoch from now() - interval '7 days')
        -- Another server, or one whose backup was brought back, counts anew.
        and split_part(p_since, '@', 1)::bigint <= pg_snapshot_xmax(pg_current_snapshot())::text::bigint
        and (select coalesce(bool_and(row_ids is not null), true) and coalesce(sum(cardinality(row_ids)), 0) <= 20000 from log)
      then (select coalesce(jsonb_agg(distinct id), '[]') from log cross join unnest(row_ids) id) end)
$$;

grant execute on function app.changed_since(text, uuid, text, text) to authenticated;

create or replace function public.read_kept_changes(p_list text, p_scope uuid, p_since text default null, p_writer text default '')
returns jsonb language plpgsql stable set search_path = '' as $$
declare
  v_list constant app.kept_lists := app.kept_list(p_list);
  v_is_open boolean;
begin
  execute format('select exists (select from public.%I where id = $1)', v_list.parent) into v_is_open using p_scope;
  if not v_is_open then
    raise exception 'This isn''t shared with you any more, or it no longer exists.' using errcode = '42501';
  end if;
  return app.changed_since(p_list, p_scope, p_since, p_writer);
end $$;

select app.offer('public.read_kept_changes(text,uuid,text,text)', 'authenticated');

create or replace function app.begin_change(p_id uuid, p_author uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  if p_id is null then return null; end if;
  if p_author <> auth.uid() then
    raise exception 'Somebody else is signed in.' using errcode = '28000';
  end if;
  insert into app.stored_changes (id) values (p_id) on conflict do nothing;
  if not found then return (select outcome from app.stored_changes where id = p_id); end if;
  delete from app.stored_changes where id in (
    select id from app.stored_changes where stored_at < now() - interval '90 days' limit 100 for update skip locked);
  return null;
end $$;

grant execute on function app.begin_change(uuid, uuid) to authenticated;

create or replace function app.end_change(p_id uuid, p_outcome jsonb) returns jsonb
language sql security definer set search_path = '' as $$
  update app.stored_changes set outcome = p_outcome where id = p_id;
  select p_outcome
$$;

grant execute on function app.end_change(uuid, jsonb) to authenticated;

create or replace function public.change_kept_rows(
  p_list text, p_scope uuid, p_change_id uuid, p_change jsonb, p_author uuid, p_writer text default ''
) returns jsonb language plpgsql set search_path = '' as $$
declare
  v_list constant app.kept_lists := app.kept_list(p_list);
  v_outcome jsonb := app.begin_change(p_change_id, p_author);
  v_table constant text := format('public.%I', p_list);
  v_of_list constant text := format('id = $1 and %I = $2', v_list.scope);
  v_names constant text[] := array(
    select attname::text from pg_attribute
    where attrelid = v_table::regclass and attnum > 0 and not attisdropped and attname not in ('id', v_list.scope));
  v_row record;
  v_columns text;
  v_now jsonb;
  v_typed jsonb;
  v_before jsonb;
  v_disputed jsonb;
  v_count int;
begin
  if v_outcome is not null then return v_outcome; end if;
  v_outcome := '{"disputed": {}, "gone": [], "stayed": []}';
  perform set_config('app.writer', coalesce(p_writer, ''), true);

  for v_row in select value as fields from jsonb_array_elements(coalesce(p_change -> 'added', '[]')) loop
    select string_agg(quote_ident(name), ', ') into v_columns from unnest(v_names) name where v_row.fields ? name;
    execute format('insert into %1$s (id, %2$I%3$s) select $1, $2%3$s from jsonb_populate_record(null::%1$s, $3) on conflict (id) do nothing',
      v_table, v_list.scope, coalesce(', ' || v_columns, '')) using (v_row.fields ->> 'id')::uuid, p_scope, v_row.fields;
  end loop;

  -- In one order for everyone, or two people would wait for each other.
  for v_row in
    select key::uuid as id, false as is_removed, value as fields from jsonb_each(coalesce(p_change -> 'changed', '{}'))
    union all select value::uuid, true, '{}' from jsonb_array_elements_text(coalesce(p_change -> 'removed', '[]')) order by id
  loop
    v_before := coalesce(p_change -> 'before' -> v_row.id::text, '{}');
    select string_agg(quote_ident(name), ', ') into v_columns from unnest(v_names) name where v_row.fields ? name or v_before ? name;
    execute format('select to_jsonb(r) from (select %s from %s where %s for update) r', coalesce(v_columns, 'id'), v_table, v_of_list)
    into v_now using v_row.id, p_scope;
    if v_now is null then
      execute format('select 1 from %s where %s', v_table, v_of_list) using v_row.id, p_scope;
      get diagnostics v_count = row_count;
      if v_count > 0 then raise exception 'You may not change this.' using errcode = '42501'; end if;
      if not v_row.is_removed then v_outcome := jsonb_set(v_outcome, '{gone}', v_outcome -> 'gone' || to_jsonb(v_row.id)); end if;
      continue;
    end if;
    -- Written as the columns have it, so that 1.50 and 1.5 are one number.
    execute format('select to_jsonb(t), to_jsonb(b) from jsonb_populate_record(null::%1$s, $1) t, jsonb_populate_record(null::%1$s, $2) b', v_table)
    into v_typed, v_before using v_row.fields, v_before;
    select coalesce(jsonb_object_agg(name, v_now -> name), '{}') into v_disputed from unnest(v_names) name
    where (p_change -> 'before' -> v_row.id::text) ? name and v_now -> name <> v_before -> name
      and (v_row.is_removed or v_now -> name <> v_typed -> name);
    if v_row.is_removed then
      if v_disputed <> '{}' then
        v_outcome := jsonb_set(v_outcome, '{stayed}', v_outcome -> 'stayed' || to_jsonb(v_row.id));
        continue;
      end if;
      execute format('delete from %s where %s', v_table, v_of_list) using v_row.id, p_scope;
    else
      if v_disputed <> '{}' then
        v_outcome := jsonb_set(v_outcome, array['disputed', v_row.id::text], v_disputed);
      end if;
      select string_agg(quote_ident(name), ', ') into v_columns from unnest(v_names) name where v_row.fields ? name and not v_disputed ? name;
      continue when v_columns is null;
      execute format('update %1$s set (%2$s) = (select %2$s from jsonb_populate_record(null::%1$s, $3)) where %3$s', v_table, v_columns, v_of_list)
      using v_row.id, p_scope, v_row.fields;
    end if;
    get diagnostics v_count = row_count;
    if v_count = 0 then raise exception 'You may not change this.' using errcode = '42501'; end if;
  end loop;
  perform set_config('app.writer', '', true);
  return app.end_change(p_change_id, v_outcome);
end $$;

select app.offer('public.change_kept_rows(text,uuid,uuid,jsonb,uuid,text)', 'authenticated');

create or replace function public.publish_table_change(
  p_database_id uuid, p_change_id uuid, p_count bigint, p_change jsonb default '{}', p_writer text default '',
  p_before jsonb default null, p_author uuid default null
) returns jsonb language plpgsql security definer set search_path = '' set enable_nestloop = off as $$
declare
  v_ids uuid[];
  v_outcome jsonb := app.begin_change(p_change_id, p_author);
begin
  if v_outcome is not null then return v_outcome; end if;
  perform app.require_table_editor(p_database_id);
  with published as (
    delete from app.unpublished_rows where change_id = p_change_id and staged_by is not distinct from auth.uid() returning id
  )
  select array_agg(p.id order by r.position, r.id) into v_ids
  from published p join public.database_rows r on r.id = p.id and r.database_id = p_database_id;
  if coalesce(cardinality(v_ids), 0) <> p_count then
    raise exception 'A part of this change is missing, so nothing was changed.' using errcode = '40001';
  end if;
  v_outcome := public.change_table(p_database_id, p_change, p_writer, p_before);
  perform app.tell_kept_change('database_rows', p_database_id, v_ids, p_writer);
  perform app.tell_rows(p_database_id, 'row.created', v_ids);
  return app.end_change(p_change_id, v_outcome);
end $$;

select app.offer('public.publish_table_change(uuid,uuid,bigint,jsonb,text,jsonb,uuid)', 'authenticated');

create or replace function app.settle_cells(p_database_id uuid, p_changed jsonb, p_before jsonb)
returns table (id uuid, place double precision, data jsonb, disputed jsonb, is_gone boolean)
language sql stable set search_path = '' as $$
  select c.id, case when b.place is null or b.place = r.position then c.place end,
    case when d.disputed is null then c.data else c.data - array(select jsonb_object_keys(d.disputed)) end,
    d.disputed, r.id is null
  from app.unpack_rows(p_changed, true) c
  left join app.unpack_rows(p_before, true) b on b.id = c.id
  left join public.database_rows r on r.id = c.id and r.database_id = p_database_id
  left join lateral (
    select jsonb_object_agg(key, coalesce(r.data -> key, 'null')) as disputed from jsonb_each(b.data)
    where coalesce(r.data -> key, 'null') not in (value, c.data -> key)
  ) d on r.id is not null
$$;

create or replace function public.change_table(
  p_database_id uuid, p_change jsonb, p_writer text default '',
  p_before jsonb default null, p_change_id uuid default null, p_author uuid default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_count bigint;
  v_outcome jsonb := app.begin_change(p_change_id, p_author);
  v_settled jsonb;
begin
  if v_outcome is not null then return v_outcome; end if;
  v_outcome := '{}';
  perform app.require_table_editor(p_database_id);
  perform set_config('app.writer', coalesce(p_writer, ''), true);

  if p_change ? 'columns' then
    insert into public.database_properties (id, database_id, name, type, options, position, is_title)
    select coalesce(c.id, gen_random_uuid()), p_database_id, c.name, coalesce(c.type, 'text'), coalesce(c.options, '{}'),
      coalesce(c.position, 0), coalesce(c.is_title, false)
    from jsonb_to_recordset(p_change -> 'columns') c
      (id uuid, name text, type text, options jsonb, position integer, is_title boolean)
    on conflict (id) do nothing;
  end if;
  if p_change ? 'properties' then
    update public.database_properties p set
      name = coalesce(c.value ->> 'name', p.name),
      type = coalesce(c.value ->> 'type', p.type),
      position = coalesce((c.value ->> 'position')::integer, p.position),
      options = (p.options || coalesce(c.value -> 'options', '{}'))
        - array(select key from jsonb_each(coalesce(c.value -> 'options', '{}')) where value = 'null')
    from jsonb_each(p_change -> 'properties') c where p.id = c.key::uuid and p.database_id = p_database_id;
    get diagnostics v_count = row_count;
    if v_count < (select count(*) from jsonb_object_keys(p_change -> 'properties')) then
      raise exception 'A column was deleted meanwhile.' using errcode = '23503';
    end if;
  end if;
  if p_change ? 'dropped' then
    delete from public.database_properties where database_id = p_database_id
      and id = any (array(select jsonb_array_elements_text(p_change -> 'dropped'))::uuid[]);
  end if;

  if p_change ? 'removed' then
    with stayed as materialized (
      select r.id from public.database_rows r join app.unpack_rows(p_before -> 'removed', false) b using (id)
      where r.database_id = p_database_id and jsonb_strip_nulls(r.data) <> b.data
    ), gone as (
      delete from public.database_rows where database_id = p_database_id
        and id = any (array(select jsonb_array_elements_text(p_change -> 'removed'))::uuid[])
        and id not in (select id from stayed)
    )
    select jsonb_build_object('stayed', coalesce(jsonb_agg(id), '[]')) into v_outcome from stayed;
  end if;
  if p_change ? 'added' then
    -- Sent again after a lost answer, they may be there already.
    insert into public.database_rows (id, database_id, data, position, created_by)
    select r.id, p_database_id, r.data, coalesce(r.place, r.n), auth.uid() from app.unpack_rows(p_change -> 'added', false) r
    on conflict (id) do nothing;
    get diagnostics v_count = row_count;
    if v_count < app.count_packed(p_change -> 'added') and exists (
      select from public.database_rows r join app.unpack_rows(p_change -> 'added', false) a using (id)
      where r.database_id <> p_database_id) then
      raise exception 'These rows belong to another table.' using errcode = '23505';
    end if;
  end if;
  if p_change ? 'changed' and p_before is not null then
    -- Nobody may come in between. In one order for everyone, or two people would wait for each other.
    perform from public.database_rows
    where id in (select id from app.unpack_rows(p_change -> 'changed', true)) and database_id = p_database_id
    order by id for update;
    with settled as materialized (
      select * from app.settle_cells(p_database_id, p_change -> 'changed', p_before -> 'changed')
    ), written as (
      update public.database_rows r set data = r.data || s.data, position = coalesce(s.place, r.position)
      from settled s where r.id = s.id and r.database_id = p_database_id and (s.data <> '{}' or s.place is not null)
    )
    select jsonb_build_object('disputed', coalesce(jsonb_object_agg(id, disputed) filter (where disputed is not null), '{}'),
      'gone', coalesce(jsonb_agg(id) filter (where is_gone), '[]')) into v_settled from settled;
    v_outcome := v_outcome || v_settled;
  elsif p_change ? 'changed' then
    update public.database_rows r set data = r.data || c.data, position = coalesce(c.place, r.position)
    from app.unpack_rows(p_change -> 'changed', true) c where r.id = c.id and r.database_id = p_database_id;
    get diagnostics v_count = row_count;
    if v_count < app.count_packed(p_change -> 'changed') then
      raise exception 'A row was deleted meanwhile, so nothing was changed.' using errcode = '23503';
    end if;
  end if;
  perform set_config('app.writer', '', true);
  return app.end_change(p_change_id, v_outcome);
end $$;

select app.offer('public.change_table(uuid,jsonb,text,jsonb,uuid,uuid)', 'authenticated');

create or replace function public.read_table_rows(
  p_database_id uuid, p_after_position double precision default null, p_after_id uuid default null,
  p_count integer default 10000, p_ids uuid[] default null,
  p_until_position double precision default null, p_until_id uuid default null, p_columns uuid[] default null
) returns json language plpgsql stable set search_path = ''
-- Not knowing how many rows a caller may see, the planner would sort the whole table for each part of it.
set enable_sort = off set enable_bitmapscan = off as $$
declare
  v_columns constant text := 'select coalesce(json_agg(json_build_array(id, position, data,
      case when not is_same then json_build_array(created_by, created_at, updated_at) end,
      total >= 16000000 and has_next, page_id) order by position, id), ''[]'')::text
    from (
      select r.*, sum(size) over places as total, lead(id) over places is not null as has_next,
        (created_by, created_at, updated_at) is not distinct from
          (lag(created_by) over places, lag(created_at) over places, lag(updated_at) over places) as is_same
      from (
        -- Short rows are stored as they are, and need not be counted.
        select *, case when pg_column_size(data) < 2000 then 0 else octet_length(data::text) end as size
        from public.database_rows where database_id = $1 ';
  v_order constant text := ' order by position, id limit least($4, 20000)
      ) r window places as (order by position, id)
    ) r where total - size < 16000000';
  v_where text := '';
  v_answer text;
begin
  -- Only conditions that are there: with all of them the plan can't follow the index.
  if p_ids is not null then v_where := v_where || ' and id = any ($5)'; end if;
  if p_after_id is not null then v_where := v_where || ' and (position, id) > ($2, $3)'; end if;
  if p_until_id is not null then v_where := v_where || ' and (position, id) <= ($6, $7)'; end if;
  execute v_columns || v_where || v_order into v_answer
  using p_database_id, p_after_position, p_after_id, p_count, p_ids, p_until_position, p_until_id;
  -- Within a text, quotes are escaped, so that this can only be a key.
  for n in 1 .. coalesce(cardinality(p_columns), 0) loop
    v_answer := replace(v_answer, '"' || p_columns[n] || '": ', '"' || n - 1 || '":');
  end loop;
  return v_answer;
end $$;

select app.offer('public.read_table_rows(uuid,double precision,uuid,integer,uuid[],double precision,uuid,uuid[])', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

select app.keep_list('public.database_rows', 'database_id');
