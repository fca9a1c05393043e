-- Some settings of a column, and those that go. The two apps keep settings of their own beside each other.
create or replace function public.change_property_options(p_property_id uuid, p_patch jsonb, p_removed text[] default '{}')
returns setof public.database_properties language sql set search_path = '' as $$
  update public.database_properties set options = (options - p_removed) || p_patch where id = p_property_id returning *
$$;
select app.offer('public.change_property_options(uuid,jsonb,text[])', 'authenticated');

create or replace function public.order_rows(p_database_id uuid, p_ids uuid[]) returns void language sql set search_path = '' as $$
  update public.database_rows r set position = o.n - 1 from unnest(p_ids) with ordinality o (id, n)
  where r.id = o.id and r.database_id = p_database_id and r.position <> o.n - 1
$$;
select app.offer('public.order_rows(uuid,uuid[])', 'authenticated');

create or replace function public.order_properties(p_database_id uuid, p_ids uuid[]) returns void language sql set search_path = '' as $$
  update public.database_properties p set position = o.n - 1 from unnest(p_ids) with ordinality o (id, n)
  where p.id = o.id and p.database_id = p_database_id and p.position <> o.n - 1
$$;
select app.offer('public.order_properties(uuid,uuid[])', 'authenticated');

-- Gives a relation its column in the related table, and answers with it.
create or replace function public.add_back_relation(p_property_id uuid) returns setof public.database_properties
language plpgsql set search_path = '' as $$
declare
  v_property public.database_properties;
  v_back public.database_properties;
begin
  select * into v_property from public.database_properties where id = p_property_id for update;
  if v_property.type is distinct from 'relation' or v_property.options ->> 'isBackRelation' = 'true'
    or v_property.options ? 'backRelationPropertyId' or v_property.options ->> 'relatedDatabaseId' is null then
    return;
  end if;
  insert into public.database_properties (database_id, name, type, options, position)
  select related.id, '← ' || coalesce(nullif(own.name, ''), v_property.name), 'relation',
    jsonb_build_object('relatedDatabaseId', own.id, 'relationType', 'many', 'isBackRelation', true,
      'sourceRelationPropertyId', v_property.id),
    (select coalesce(max(position), -1) + 1 from public.database_properties where database_id = related.id)
  from public.databases own, public.databases related
  where own.id = v_property.database_id and related.id = app.as_id(v_property.options ->> 'relatedDatabaseId')
  returning * into v_back;
  if v_back.id is null then return; end if;
  update public.database_properties set options = options || jsonb_build_object('backRelationPropertyId', v_back.id)
  where id = v_property.id;
  return next v_back;
end $$;
select app.offer('public.add_back_relation(uuid)', 'authenticated');

create or replace function public.order_database_views(p_database_id uuid, p_ids uuid[]) returns void language sql set search_path = '' as $$
  update public.database_views v set position = o.n - 1 from unnest(p_ids) with ordinality o (id, n)
  where v.id = o.id and v.database_id = p_database_id and v.position <> o.n - 1
$$;
select app.offer('public.order_database_views(uuid,uuid[])', 'authenticated');

create or replace function app.title_property(p_database_id uuid) returns text
language sql stable set search_path = '' as $$
  select id::text from public.database_properties where database_id = p_database_id and is_title order by position, id limit 1
$$;

create or replace function app.row_page_title(p_cell text) returns text language sql immutable set search_path = '' as $$
  -- That name is kept for the page that holds the spreadsheets.
  select case when coalesce(p_cell, '') in ('', '__gridmere_databases__') then 'Untitled' else p_cell end
$$;

create or replace function app.remove_row_pages() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- The table may be gone already, and with it whose it was.
  delete from public.pages where is_database_row and id in (select page_id from old_rows)
    and (private_to is null or private_to = auth.uid() or auth.uid() is null);
  return null;
end $$;

-- Whether a table is out of the caller's reach: on someone else's private page, or in a workspace that they have
-- left, though a relation still leads there. The backend's own work has no caller and reaches every table.
create or replace function app.is_closed_table(p_database_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.databases d join public.pages p on p.id = d.page_id
    where d.id = p_database_id and auth.uid() is not null
      and (p.private_to <> auth.uid() or p.workspace_id <> all (app.my_workspaces('editor'))))
$$;

create or replace function app.part_relation() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.database_properties
  where id = app.as_id(old.options ->> 'backRelationPropertyId') and options ->> 'sourceRelationPropertyId' = old.id::text
    and not app.is_closed_table(database_id);
  -- What stays, as the other side or as a private column of someone else, goes on as a relation of its own.
  update public.database_properties
  set options = options - '{backRelationPropertyId,sourceRelationPropertyId,isBackRelation,isBidirectional}'::text[]
  where id in (app.as_id(old.options ->> 'sourceRelationPropertyId'), app.as_id(old.options ->> 'backRelationPropertyId'))
    and old.id::text in (options ->> 'backRelationPropertyId', options ->> 'sourceRelationPropertyId');
  return null;
end $$;

-- Writes the other side of links. A shared table writes nothing into a private one of someone else.
create or replace function app.link_back(p_links jsonb) returns void language sql set search_path = '' as $$
  with changed as (
    select l.back_id, l.back_row, bool_or(l.back_is_single) as is_single,
      array_agg(l.row order by l.row) filter (where l.is_new) as added,
      coalesce(array_agg(l.row) filter (where not l.is_new), '{}') as removed
    from jsonb_to_recordset(p_links) l (back_id uuid, back_row uuid, back_is_single boolean, row text, is_new boolean)
    group by 1, 2
  ), columns as (
    select id, database_id from public.database_properties
    where id in (select back_id from changed) and not app.is_closed_table(database_id)
  ), cells as (
    select r.id, c.back_id, c.is_single, c.added,
      array(select x from jsonb_array_elements_text(app.list(r.data -> c.back_id::text)) x where x <> all (c.removed)) as kept
    from changed c join columns p on p.id = c.back_id
    join public.database_rows r on r.id = c.back_row and r.database_id = p.database_id
  ), patches as (
    select id, jsonb_object_agg(back_id, case
      when is_single and added is not null then to_jsonb(added[1:1])
      when kept = '{}' and added is null then 'null'
      else to_jsonb(kept || array(select x from unnest(added) x where x <> all (kept))) end) as patch
    from cells group by id
  )
  update public.database_rows r set data = r.data || p.patch from patches p
  where r.id = p.id and exists (
    select from jsonb_each(p.patch) cell where coalesce(r.data -> cell.key, 'null') <> cell.value)
$$;

create or replace function app.require_table_editor(p_database_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if auth.role() = 'service_role' then return; end if;
  if not exists (
    select from public.databases d join public.pages p on p.id = d.page_id
    where d.id = p_database_id and p.workspace_id = any (app.my_workspaces('editor'))
      and (p.private_to is null or p.private_to = auth.uid())
  ) then
    raise exception 'You can''t change this table, or it no longer exists.' using errcode = '42501';
  end if;
end $$;

-- Changed cells as they can be stored. Of those that stood otherwise when their author saw them, and say something
-- else by now, it tells what they say; "before" is packed like the change.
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

-- Stores one change of a table whole or not at all, whether it is a single cell, a paste, or an import of
-- 50,000 rows. Everything in it is optional:
--   columns     [{id, name, type, options, position, is_title}]  new ones
--   properties  {column: {name, type, position, options}}        new values; an option that is null goes
--   dropped     [column]   their cells stay, so that the column can be brought back
--   removed     [row]
--   added       packed rows
--   changed     packed rows: their other cells stay as they are, and without a position their place
-- p_writer names the window that writes: it needn't be told of its own change.
-- With p_before, what its author saw in "changed" and "removed", nothing is written over that somebody else
-- changed since. The answer then tells the cells that were disputed, as they are now, the rows that are gone, and
-- those that stayed. With p_change_id the change counts once, however often it is sent.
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
  -- Cells of a deleted column would be seen by nobody, and their author would take them for stored.
  if p_change ? 'changed' and p_before is not null and not p_change ? 'dropped'
    and app.count_packed(p_change -> 'changed') > 0 and not exists (
      select from app.unpack_rows(p_change -> 'changed', true) c
      where c.place is not null or c.data = '{}'
        or c.data ?| array(select id::text from public.database_properties where database_id = p_database_id))
  then
    raise exception 'Somebody deleted this column.' using errcode = 'PT422';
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

-- Stores a part of a change's new rows, and counts those that wait to be published. Sent again after a lost
-- answer, some may be there already.
create or replace function public.stage_table_rows(p_database_id uuid, p_change_id uuid, p_rows jsonb) returns bigint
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
select app.offer('public.stage_table_rows(uuid,uuid,jsonb)', 'authenticated');

-- Removes some of the rows that were never published; false when none are left.
create or replace function public.drop_unpublished_rows(p_change_id uuid) returns boolean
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

-- A table's stored columns under the names that other systems use. Of two with the same name, the second
-- one goes by its id.
create or replace function app.readable_columns(p_database_id uuid)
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

-- Rows in their order: the ones named, or those after a place. Columns that are worked out aren't among them.
create or replace function public.read_records(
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
select app.offer('public.read_records(uuid,uuid[],timestamp with time zone,double precision,uuid,integer)', 'service_role');

create or replace function app.refuse_long_row() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception 'A row can hold about a million characters, and this one is longer.' using errcode = '23514';
end $$;

-- An editor can't hide a colleague's table by hanging it on a private page of their own.
create or replace function app.keep_table() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_old public.pages;
  v_new public.pages;
begin
  select * into v_old from public.pages where id = old.page_id;
  select * into v_new from public.pages where id = new.page_id;
  if v_new.workspace_id <> v_old.workspace_id then
    raise exception 'A table stays in its workspace.' using errcode = '42501';
  end if;
  if v_new.private_to is not null and v_new.private_to is distinct from v_old.private_to
    and v_new.private_to is distinct from new.created_by
  then
    raise exception 'Only who made this table can make it private.' using errcode = '42501';
  end if;
  return new;
end $$;

-- Makes a table with its first columns and as many empty rows.
create or replace function public.add_database(p_page_id uuid, p_name text, p_properties jsonb, p_row_count integer default 0)
returns setof public.databases language plpgsql set search_path = '' as $$
declare v_database public.databases;
begin
  insert into public.databases (page_id, name) values (p_page_id, p_name) returning * into v_database;
  insert into public.database_properties (database_id, name, type, is_title, options, position)
  select v_database.id, p.value ->> 'name', p.value ->> 'type', p.value ->> 'type' = 'title',
    coalesce(p.value -> 'options', '{}'), p.n - 1
  from jsonb_array_elements(p_properties) with ordinality p (value, n);
  insert into public.database_rows (database_id, position)
  select v_database.id, n from generate_series(0, least(p_row_count, 5000) - 1) n;
  return next v_database;
end $$;
select app.offer('public.add_database(uuid,text,jsonb,integer)', 'authenticated');

-- Adds a column, before another one or last, and the other side of a relation that has two.
create or replace function public.add_property(
  p_database_id uuid, p_name text, p_type text, p_options jsonb default '{}', p_before_id uuid default null
) returns setof public.database_properties language plpgsql set search_path = '' as $$
declare
  v_property public.database_properties;
  v_others uuid[];
  v_place integer;
begin
  insert into public.database_properties (database_id, name, type, options, position)
  values (p_database_id, p_name, p_type, p_options,
    (select coalesce(max(position), -1) + 1 from public.database_properties where database_id = p_database_id))
  returning * into v_property;
  if p_type = 'relation' and p_options ->> 'isBidirectional' = 'true' then
    perform public.add_back_relation(v_property.id);
  end if;
  v_others := array(select id from public.database_properties
    where database_id = p_database_id and id <> v_property.id order by position, id);
  v_place := array_position(v_others, p_before_id);
  if v_place is not null then
    perform public.order_properties(p_database_id, v_others[:v_place - 1] || v_property.id || v_others[v_place:]);
  end if;
  return query select * from public.database_properties where id = v_property.id;
end $$;
select app.offer('public.add_property(uuid,text,text,jsonb,uuid)', 'authenticated');

-- Writes cells by row. The ids are read first, so that the rows are found by them: otherwise each cell that is typed
-- would look through the rows of all tables.
create or replace function public.write_cells(p_cells jsonb) returns uuid[] language sql set search_path = '' as $$
  with cells as materialized (
    select key::uuid as id, value from jsonb_each(p_cells) where jsonb_typeof(value) = 'object'
  ), written as (
    update public.database_rows r set data = r.data || c.value from cells c where r.id = c.id returning r.id
  ) select coalesce(array_agg(id), '{}') from written
$$;
select app.offer('public.write_cells(jsonb)', 'authenticated');

create or replace function app.keep_both_sides() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_links jsonb;
begin
  if tg_op = 'INSERT' then
    select jsonb_agg(jsonb_build_object('back_id', t.back_id, 'back_row', app.as_id(x), 'back_is_single', t.back_is_single,
      'row', r.id, 'is_new', true)) into v_links
    from new_rows r join app.two_way_relations t using (database_id)
    cross join jsonb_array_elements_text(app.list(r.data -> t.id::text)) x;
  elsif tg_op = 'DELETE' then
    select jsonb_agg(jsonb_build_object('back_id', t.back_id, 'back_row', app.as_id(x), 'back_is_single', t.back_is_single,
      'row', r.id, 'is_new', false)) into v_links
    from old_rows r join app.two_way_relations t using (database_id)
    cross join jsonb_array_elements_text(app.list(r.data -> t.id::text)) x;
  else
    with rows as materialized (
      select id, r.database_id, r.data, o.data as old_data from new_rows r full join old_rows o using (id)
    ), relations as materialized (
      select * from app.two_way_relations where database_id in (select database_id from rows)
    )
    select jsonb_agg(jsonb_build_object('back_id', t.back_id, 'back_row', app.as_id(x.id), 'back_is_single', t.back_is_single,
      'row', r.id, 'is_new', x.is_new)) into v_links
    from relations t join rows r using (database_id)
    cross join lateral (
      select coalesce(a, b) as id, b is null as is_new
      from jsonb_array_elements_text(app.list(r.data -> t.id::text)) a
      full join jsonb_array_elements_text(app.list(r.old_data -> t.id::text)) b on a = b
      where a is null or b is null
    ) x
    where r.data -> t.id::text is distinct from r.old_data -> t.id::text;
  end if;
  if v_links is not null then perform app.link_back(v_links); end if;
  return null;
end $$;

create or replace function app.name_row_pages() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  with rows as materialized (
    select r.page_id, r.database_id, r.data, o.data as old_data from new_rows r full join old_rows o using (id)
  )
  update public.pages p set title = app.row_page_title(r.data ->> t.id)
  from rows r cross join lateral (select app.title_property(r.database_id) as id) t
  where r.page_id is not null and p.id = r.page_id and p.is_database_row
    and r.data ->> t.id is distinct from r.old_data ->> t.id
    and p.title <> app.row_page_title(r.data ->> t.id)
    and app.shares_page(p.private_to, r.database_id);
  return null;
end $$;

create or replace function app.tell_row_webhooks() returns trigger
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
      with rows as materialized (
        select id, n.database_id, n.position, n.data, o.data as old_data from changed_rows n full join former_rows o using (id)
      )
      select array_agg(id order by position, id) into v_ids from rows
      where database_id = v_table and data is distinct from old_data;
    else
      select array_agg(id order by position, id) into v_ids from changed_rows where database_id = v_table;
    end if;
    perform app.tell_rows(v_table, v_event, v_ids, case when tg_op = 'DELETE' then '[]'::jsonb end);
  end loop;
  return null;
end $$;

-- A long table is read in parts at the same time. These are the rows at which the parts end.
create or replace function public.read_table_places(p_database_id uuid, p_step integer) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_array(position, id) order by n), '[]') from (
    select position, id, row_number() over (order by position, id) as n
    from public.database_rows where database_id = p_database_id
  ) r where n % greatest(p_step, 1000) = 0
$$;
select app.offer('public.read_table_places(uuid,integer)', 'authenticated');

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

-- The same value with other ids in it, given by the ones that they take the place of.
create or replace function app.with_ids(p_value jsonb, p_ids jsonb) returns jsonb
language plpgsql immutable set search_path = '' as $$
declare
  v_value text := p_value::text;
  v record;
begin
  for v in select key, value from jsonb_each_text(p_ids) loop v_value := replace(v_value, v.key, v.value); end loop;
  return v_value::jsonb;
end $$;

-- A second table with the same columns, views and rows, which goes its own way from then on.
create or replace function app.copy_table(p_database_id uuid, p_page_id uuid) returns uuid
language plpgsql set search_path = '' as $$
declare
  v_copy uuid;
  v_ids jsonb;
begin
  insert into public.databases (page_id, name) select p_page_id, name from public.databases where id = p_database_id
  returning id into v_copy;
  select jsonb_object_agg(id, gen_random_uuid()) into v_ids from public.database_properties where database_id = p_database_id;
  insert into public.database_properties (id, database_id, name, type, is_title, position, options)
  select (v_ids ->> id::text)::uuid, v_copy, name, type, is_title, position,
    -- The other side of a relation belongs to the table that was there first.
    app.with_ids(options - '{backRelationPropertyId,sourceRelationPropertyId,isBackRelation,isBidirectional}'::text[], v_ids)
  from public.database_properties where database_id = p_database_id;
  insert into public.database_views
  select c.* from public.database_views v, jsonb_populate_record(null::public.database_views,
    app.with_ids(to_jsonb(v), v_ids) || jsonb_build_object('id', gen_random_uuid(), 'database_id', v_copy)) c
  where v.database_id = p_database_id;
  with copied as materialized (
    select id, parent_row_id, position, data, gen_random_uuid() as copy_id
    from public.database_rows where database_id = p_database_id
  )
  insert into public.database_rows (id, database_id, parent_row_id, position, data)
  select c.copy_id, v_copy, above.copy_id, c.position,
    (select coalesce(jsonb_object_agg(coalesce(v_ids ->> key, key), value), '{}') from jsonb_each(c.data))
  from copied c left join copied above on above.id = c.parent_row_id;
  return v_copy;
end $$;

create or replace function app.shows_table(p_document jsonb, p_database_id uuid) returns boolean
language sql immutable set search_path = '' as $$
  select jsonb_path_exists(p_document, '$.**.databaseId ? (@ == $id)', jsonb_build_object('id', p_database_id))
$$;

-- Gives a table that was put into a page's text its place there, and answers with the one to show: the same, moved
-- with its rows from the page that it was cut from, or a copy where it is still shown elsewhere.
create or replace function public.place_table(p_database_id uuid, p_page_id uuid, p_is_second boolean) returns uuid
language plpgsql set search_path = '' as $$
declare v_page public.pages;
begin
  select p.* into v_page from public.databases d join public.pages p on p.id = d.page_id where d.id = p_database_id;
  if v_page.id is null then
    raise exception 'This table isn''t there any more, or you can''t see it.' using errcode = '42501';
  end if;
  if not p_is_second and v_page.id = p_page_id then return p_database_id; end if;
  if not p_is_second and v_page.title <> '__gridmere_databases__'
    and not coalesce(app.shows_table(v_page.content_tiptap, p_database_id), false)
  then
    begin
      update public.databases set page_id = p_page_id where id = p_database_id;
      if found then
        update public.pages set parent_id = p_page_id where parent_id = v_page.id and is_database_row
          and id in (select page_id from public.database_rows where database_id = p_database_id);
        return p_database_id;
      end if;
    exception when insufficient_privilege then
      -- A colleague's table isn't taken out of everyone's sight; its content is copied.
      null;
    end;
  end if;
  return app.copy_table(p_database_id, p_page_id);
end $$;
select app.offer('public.place_table(uuid,uuid,boolean)', 'authenticated');

-- The tables of a page that its text doesn't show any more, and that somebody has written in.
create or replace function public.tables_off_page(p_page_id uuid) returns table (id uuid, name text, row_count bigint)
language sql stable set search_path = '' as $$
  select d.id, d.name, r.row_count
  from public.databases d join public.pages p on p.id = d.page_id
  cross join lateral (
    select count(*) as row_count from public.database_rows r where r.database_id = d.id and r.data <> '{}'
  ) r
  where d.page_id = p_page_id and p.title <> '__gridmere_databases__' and r.row_count > 0
    and not coalesce(app.shows_table(p.content_tiptap, d.id), false)
  order by d.created_at, d.id
$$;
select app.offer('public.tables_off_page(uuid)', 'authenticated');
