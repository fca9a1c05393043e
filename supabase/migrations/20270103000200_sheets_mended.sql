-- Spreadsheets: wide pastes in time, workbooks made in one step, and webhooks that respect private pages.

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
create function public.add_sheet(
  p_workspace_id uuid, p_name text, p_icon text default null, p_sidebar_section text default null, p_tabs jsonb default '[]'
) returns jsonb language plpgsql set search_path = '' as $$
declare
  v_id uuid;
  v_tab jsonb;
  v_position integer := -1;
  v_failed jsonb := '{}';
begin
  perform public.open_sheets(p_workspace_id);
  insert into public.sheets (workspace_id, name, icon, sidebar_section)
  values (p_workspace_id, p_name, p_icon, p_sidebar_section) returning id into v_id;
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
select app.offer('public.add_sheet(uuid, text, text, text, jsonb)', 'authenticated');

-- A page that becomes private takes its tables along: of their rows only its owner's own webhooks hear from then on.
create or replace function app.tell_rows(p_database_id uuid, p_event text, p_ids uuid[], p_values jsonb default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_workspace_id uuid;
  v_where jsonb;
  v_count constant integer := coalesce(cardinality(p_ids), 0);
  v_data jsonb;
begin
  select w.workspace_id, jsonb_strip_nulls(jsonb_build_object('database_id', p_database_id, 'created_by', p.private_to))
  into v_workspace_id, v_where
  from public.gridmere_webhooks w
  join public.databases d on d.id = w.database_id join public.pages p on p.id = d.page_id
  where w.database_id = p_database_id and w.enabled and p_event = any (w.events)
    and (p.private_to is null or p.private_to = w.created_by) limit 1;
  if v_workspace_id is null or v_count = 0 then return; end if;
  for v_from in 1 .. v_count by 5000 loop
    v_data := jsonb_build_object('table_id', p_database_id, 'row_count', v_count,
      'row_ids', to_jsonb(p_ids[v_from : v_from + 4999]));
    if v_count <= 100 then
      v_data := v_data || jsonb_build_object('rows', coalesce(p_values, public.read_records(p_database_id, p_ids)));
    end if;
    perform app.tell_webhooks('gridmere', v_workspace_id, p_event, v_data, v_where);
  end loop;
end $$;

-- A long table is read in parts at the same time. These are the rows at which the parts end.
create function public.read_table_places(p_database_id uuid, p_step integer) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_array(position, id) order by n), '[]') from (
    select position, id, row_number() over (order by position, id) as n
    from public.database_rows where database_id = p_database_id
  ) r where n % greatest(p_step, 1000) = 0
$$;
select app.offer('public.read_table_places(uuid, integer)', 'authenticated');

-- Many rows in one answer, in their order: those after a row and up to another one, or the ones named. Each is
-- [id, position, cells, [created_by, created_at, updated_at], is_cut]. What 100,000 rows would repeat is left out:
-- cells go by the place of their column in p_columns, and stamps are null where they are those of the row before.
-- Long rows come in shorter answers, since one answer can't hold them all: its last row then ends with true, and
-- the others follow it.
drop function public.read_table_rows(uuid, double precision, uuid, integer, uuid[]);
create function public.read_table_rows(
  p_database_id uuid, p_after_position double precision default null, p_after_id uuid default null,
  p_count integer default 10000, p_ids uuid[] default null,
  p_until_position double precision default null, p_until_id uuid default null, p_columns uuid[] default null
) returns json language plpgsql stable set search_path = ''
-- Not knowing how many rows a caller may see, the planner would sort the whole table for each part of it.
set enable_sort = off set enable_bitmapscan = off as $$
declare
  v_columns constant text := 'select coalesce(json_agg(json_build_array(id, position, data,
      case when not is_same then json_build_array(created_by, created_at, updated_at) end,
      total >= 16000000 and has_next) order by position, id), ''[]'')::text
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
select app.offer('public.read_table_rows(uuid, double precision, uuid, integer, uuid[], double precision, uuid, uuid[])', 'authenticated');
