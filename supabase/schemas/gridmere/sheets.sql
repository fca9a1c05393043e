-- A tab is its table: the one goes with the other, and with the workbook.
create or replace function app.remove_tab_table() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.databases where id = old.database_id;
  return null;
end $$;

-- Makes the page on which a workspace's spreadsheets hang. True for the one call that made it, so that two
-- people who come first don't both fill the workspace.
create or replace function public.open_sheets(p_workspace_id uuid) returns boolean
language plpgsql set search_path = '' as $$
begin
  if exists (select from public.pages where workspace_id = p_workspace_id and title = '__gridmere_databases__')
    or not p_workspace_id = any (app.my_workspaces('editor')) then
    return false;
  end if;
  insert into public.pages (workspace_id, title, position) values (p_workspace_id, '__gridmere_databases__', -1)
  on conflict do nothing;
  return found;
end $$;
select app.offer('public.open_sheets(uuid)', 'authenticated');

-- Adds a tab with its columns, rows and saved views, whole or not at all. Columns and rows bring their ids,
-- so that cells and views can name them.
create or replace function public.add_sheet_tab(
  p_sheet_id uuid, p_name text, p_position integer default null,
  p_properties jsonb default '[]', p_rows jsonb default '[]', p_views jsonb default '[]'
) returns public.sheet_databases language plpgsql set search_path = '' as $$
declare
  v_database_id uuid;
  v_tab public.sheet_databases;
begin
  insert into public.databases (page_id, name)
  select p.id, p_name from public.pages p join public.sheets s on s.workspace_id = p.workspace_id
  where s.id = p_sheet_id and p.title = '__gridmere_databases__' returning id into v_database_id;
  if v_database_id is null then
    raise exception 'You can''t add to this workbook, or it no longer exists.' using errcode = '42501';
  end if;
  insert into public.sheet_databases (sheet_id, database_id, tab_name, position)
  values (p_sheet_id, v_database_id, p_name, coalesce(p_position,
    (select coalesce(max(position), -1) + 1 from public.sheet_databases where sheet_id = p_sheet_id)))
  returning * into v_tab;
  perform public.change_table(v_database_id, jsonb_build_object('columns', p_properties, 'added', p_rows));
  insert into public.gridmere_views (database_id, name, config)
  select v_database_id, v ->> 'name', coalesce(v -> 'config', '{}') from jsonb_array_elements(p_views) v;
  return v_tab;
end $$;
select app.offer('public.add_sheet_tab(uuid,text,integer,jsonb,jsonb,jsonb)', 'authenticated');

create or replace function app.count_packed(p_packs jsonb) returns bigint language sql immutable set search_path = '' as $$
  select coalesce(sum(jsonb_array_length(p.value -> 'rows')), 0) from jsonb_array_elements(p_packs) p
$$;

-- Publishes the staged rows together with the rest of their change, whole or not at all.
-- Tens of thousands of rows that have just come are unknown to the planner, which expects a few. So it may not
-- compare each of them with each.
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
    -- Whoever wrote sends it again from the beginning.
    raise exception 'A part of this change is missing, so nothing was changed.' using errcode = '55P03';
  end if;
  v_outcome := public.change_table(p_database_id, p_change, p_writer, p_before);
  perform app.tell_kept_change('database_rows', p_database_id, v_ids, p_writer);
  perform app.tell_rows(p_database_id, 'row.created', v_ids);
  return app.end_change(p_change_id, v_outcome);
end $$;
select app.offer('public.publish_table_change(uuid,uuid,bigint,jsonb,text,jsonb,uuid)', 'authenticated');

-- Choices by their names, and days as days.
create or replace function app.readable_cell(p_type text, p_names jsonb, p_cell jsonb) returns jsonb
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

create or replace function app.keep_tab() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if (select workspace_id from public.sheets where id = new.sheet_id) <> (
    select p.workspace_id from public.databases d join public.pages p on p.id = d.page_id where d.id = new.database_id) then
    raise exception 'A workbook shows tables of its own workspace only.' using errcode = '42501';
  end if;
  return new;
end $$;

-- A paste of 5,000 rows and 200 columns took longer than one statement may. Looking up each of its million cells
-- by its place was most of it; going through a row's cells once takes a third.
create or replace function app.unpack_rows(p_packs jsonb, p_with_empty boolean)
returns table (id uuid, place double precision, data jsonb, n bigint) language sql immutable set search_path = '' as $$
  select (r.value ->> 0)::uuid, (r.value ->> 1)::double precision, coalesce(d.data, '{}'), r.n
  from jsonb_array_elements(p_packs) p
  cross join lateral (select array(select jsonb_array_elements_text(p.value -> 'columns')) as names) c
  cross join lateral jsonb_array_elements(p.value -> 'rows') with ordinality r (value, n)
  cross join lateral (
    select jsonb_object_agg(c.names[x.n - 2], x.value) as data
    from jsonb_array_elements(r.value) with ordinality x (value, n)
    where x.n between 3 and cardinality(c.names) + 2 and (p_with_empty or x.value <> 'null')
  ) d
$$;

-- Makes a workbook together with its tabs, each {name, properties, rows, views}. A tab that can't be made leaves
-- its place empty and is told by its name, with the reason; without any tab there is no workbook.
create or replace function public.add_sheet(
  p_workspace_id uuid, p_name text, p_icon text default null, p_sidebar_section text default null, p_tabs jsonb default '[]',
  p_is_sample boolean default false
) returns jsonb language plpgsql set search_path = '' as $$
declare
  v_id uuid;
  v_tab jsonb;
  v_position integer := -1;
  v_failed jsonb := '{}';
begin
  perform public.open_sheets(p_workspace_id);
  insert into public.sheets (workspace_id, name, icon, sidebar_section, is_sample)
  values (p_workspace_id, p_name, p_icon, p_sidebar_section, p_is_sample) returning id into v_id;
  for v_tab in select value from jsonb_array_elements(p_tabs) loop
    v_position := v_position + 1;
    begin
      perform public.add_sheet_tab(v_id, v_tab ->> 'name', v_position,
        v_tab -> 'properties', v_tab -> 'rows', v_tab -> 'views');
    exception when others then
      v_failed := v_failed || jsonb_build_object(v_tab ->> 'name', sqlerrm);
      if (select count(*) from jsonb_object_keys(v_failed)) = jsonb_array_length(p_tabs) then raise; end if;
    end;
  end loop;
  return jsonb_build_object('id', v_id, 'failed', v_failed);
end $$;
select app.offer('public.add_sheet(uuid,text,text,text,jsonb,boolean)', 'authenticated');

-- Fills a workspace with sample workbooks in one step: whoever leaves meanwhile finds all of them, and where it is cut off, it
-- begins anew with the next visit. With p_only_new, only where nobody ever opened a spreadsheet: null means that somebody did.
-- A workbook that can't be made is told by its name, with the reason, and the others come all the same.
create or replace function public.fill_sheets(p_workspace_id uuid, p_sheets jsonb, p_only_new boolean default false) returns jsonb
language plpgsql set search_path = '' as $$
declare
  v_is_new constant boolean := public.open_sheets(p_workspace_id);
  v jsonb;
  v_failed jsonb := '{}';
begin
  if p_only_new and not v_is_new then return null; end if;
  for v in select value from jsonb_array_elements(p_sheets) loop
    begin
      perform public.add_sheet(p_workspace_id, v ->> 'name', v ->> 'icon', v ->> 'section', v -> 'tabs', true);
    exception when others then
      v_failed := v_failed || jsonb_build_object(v ->> 'name', sqlerrm);
    end;
  end loop;
  return v_failed;
end $$;
select app.offer('public.fill_sheets(uuid,jsonb,boolean)', 'authenticated');
