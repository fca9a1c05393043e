-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.json_path(p_name text) returns text[] language sql immutable set search_path = '' as $$
  select array(
    select replace(replace(part, '~1', '.'), '~0', '~')
    from unnest(string_to_array(p_name, '.')) with ordinality p (part, n) order by n)
$$;

create or replace function app.json_part(p_value jsonb, p_path text[]) returns jsonb
language plpgsql immutable set search_path = '' as $$
declare
  v_value jsonb := p_value;
  v_name text;
begin
  foreach v_name in array p_path loop
    if jsonb_typeof(v_value) is distinct from 'array' then v_value := v_value -> v_name;
    elsif v_name = '@order' then
      v_value := (select jsonb_agg(item -> 'id' order by n) from jsonb_array_elements(v_value) with ordinality i (item, n));
      return coalesce(v_value, '[]');
    else
      v_value := (select item from jsonb_array_elements(v_value) with ordinality i (item, n) where item ->> 'id' = v_name order by n limit 1);
    end if;
  end loop;
  return coalesce(v_value, 'null');
end $$;

create or replace function app.with_json_part(p_value jsonb, p_path text[], p_part jsonb) returns jsonb
language plpgsql immutable set search_path = '' as $$
declare
  v_name constant text := p_path[1];
  v_rest constant text[] := p_path[2:];
  v_next jsonb;
begin
  if v_name is null then return p_part; end if;
  if jsonb_typeof(p_value) is distinct from 'array' then
    v_next := case when jsonb_typeof(p_value) = 'object' then p_value else '{}' end;
    p_part := app.with_json_part(v_next -> v_name, v_rest, p_part);
    return case when p_part = 'null' then v_next - v_name else v_next || jsonb_build_object(v_name, p_part) end;
  end if;
  if v_name = '@order' then
    -- Items that the order doesn't know stay behind the one that they stand behind.
    return (
      select coalesce(jsonb_agg(item order by coalesce(place, last), place is null, n), '[]') from (
        select item, n, place, coalesce((array_agg(place) filter (where place is not null) over (order by n))[
          count(place) over (order by n)], 0) as last
        from jsonb_array_elements(p_value) with ordinality i (item, n)
        left join (select id, min(k) as place from jsonb_array_elements_text(p_part) with ordinality o (id, k) group by id) o
          on o.id = item ->> 'id'
      ) s);
  end if;
  if v_rest = '{}' and p_part <> 'null' and app.json_part(p_value, array[v_name]) = 'null' then
    return p_value || jsonb_build_array(p_part);
  end if;
  return (
    select coalesce(jsonb_agg(case when item ->> 'id' = v_name then app.with_json_part(item, v_rest, p_part) else item end order by n), '[]')
    from jsonb_array_elements(p_value) with ordinality i (item, n)
    where not (item ->> 'id' = v_name and v_rest = '{}' and p_part = 'null') or item ->> 'id' is null);
end $$;

create or replace function app.lost_item(p_row jsonb, p_name text) returns text
language plpgsql immutable set search_path = '' as $$
declare v_path constant text[] := app.json_path(p_name);
begin
  for i in 2 .. cardinality(v_path) - 1 loop
    if jsonb_typeof(app.json_part(p_row, v_path[:i - 1])) = 'array' and app.json_part(p_row, v_path[:i]) = 'null' then
      return array_to_string((string_to_array(p_name, '.'))[:i], '.');
    end if;
  end loop;
  return null;
end $$;

create or replace function app.whole_columns(p_row jsonb, p_fields jsonb) returns jsonb
language plpgsql immutable set search_path = '' as $$
declare
  v_fields jsonb := p_fields;
  v record;
begin
  for v in
    select key, value, app.json_path(key) as path from jsonb_each(p_fields) where key like '%.%'
    -- An item is there before its place is.
    order by key like '%.@order', key
  loop
    continue when not p_row ? v.path[1];
    v_fields := (v_fields - v.key) || jsonb_build_object(
      v.path[1], app.with_json_part(coalesce(v_fields -> v.path[1], p_row -> v.path[1]), v.path[2:], v.value));
  end loop;
  return v_fields;
end $$;

create or replace function app.settle_kept_rows(p_list app.kept_lists, p_scope uuid, p_columns text[], p_change jsonb)
returns table (id uuid, is_removed boolean, is_gone boolean, fields jsonb, disputed jsonb)
language plpgsql set search_path = '' as $$
declare
  v_table constant text := format('public.%I', p_list.list);
  v_changed constant jsonb := coalesce(p_change -> 'changed', '{}');
  v_removed constant uuid[] := array(select jsonb_array_elements_text(coalesce(p_change -> 'removed', '[]')));
  v_ids constant uuid[] := v_removed || array(select key::uuid from jsonb_each(v_changed));
  v_columns text;
  v_count bigint;
begin
  execute format('select count(*) from (select 1 from %s where id = any ($1) and %I = $2 order by id for update) r', v_table, p_list.scope)
  into v_count using v_ids, p_scope;
  execute format('select count(*) - $3 from %s where id = any ($1) and %I = $2', v_table, p_list.scope)
  into v_count using v_ids, p_scope, v_count;
  if v_count > 0 then raise exception 'You may not change this.' using errcode = '42501'; end if;

  -- Of a table with columns that nobody reads, the others.
  select coalesce(string_agg(', ' || quote_ident(name), ''), '') into v_columns from unnest(p_columns) name
  where name in (
    select split_part(jsonb_object_keys(b.value), '.', 1) from jsonb_each(coalesce(p_change -> 'before', '{}')) b
    union select split_part(f, '.', 1) from jsonb_each(v_changed) c cross join jsonb_object_keys(c.value) f where f like '%.%');
  return query execute format($q$
    with wanted as materialized (
      select key::uuid as id, false as is_removed, value as fields from jsonb_each($1)
      union all select id, true, '{}' from unnest($2) id
    ), found as materialized (
      select r.id, to_jsonb(r) as now from (select id%1$s from %2$s where id = any ($3) and %3$I = $4) r
    )
    select w.id, w.is_removed, f.id is null,
      case when f.id is null then w.fields else app.whole_columns(f.now, w.fields - array(select jsonb_object_keys(t.disputed) where t.disputed is not null)) end,
      t.disputed
    from wanted w left join found f using (id)
    left join lateral (
      select jsonb_object_agg(name, now) as disputed from (
        select name, case when name like '%%.%%' then app.json_part(f.now, app.json_path(name)) else f.now -> name end as now,
          case when name like '%%.%%' then $5 -> w.id::text -> name else v.seen -> name end as seen,
          case when name like '%%.%%' then w.fields -> name else v.typed -> name end as typed, false as is_lost
        -- Written as the columns have it, so that 1.50 and 1.5 are one number.
        from (select to_jsonb(jsonb_populate_record(null::%2$s, w.fields)) as typed,
          to_jsonb(jsonb_populate_record(null::%2$s, $5 -> w.id::text)) as seen offset 0) v
        cross join jsonb_object_keys($5 -> w.id::text) name
        where f.now ? split_part(name, '.', 1) and not (name like '%%.%%' and app.lost_item(f.now, name) is not null)
        union all
        select app.lost_item(f.now, name), 'null', null, null, true from jsonb_object_keys(w.fields) name
        where name like '%%.%%' and app.lost_item(f.now, name) is not null
      ) n
      where is_lost or now <> seen and (w.is_removed or not w.fields ? name or now <> typed)
    ) d on f.id is not null and $5 ? w.id::text
    left join lateral (
      select d.disputed || coalesce(jsonb_object_agg(name, f.now -> name) filter (where w.fields ? name), '{}') as disputed
      from jsonb_array_elements($6) own cross join jsonb_array_elements_text(own) name
      where exists (select from jsonb_array_elements_text(own) other where d.disputed ? other)
    ) t on d.disputed is not null
  $q$, v_columns, v_table, p_list.scope)
  using v_changed, v_removed, v_ids, p_scope, coalesce(p_change -> 'before', '{}'), coalesce(p_change -> 'together', '[]');
end $$;
set check_function_bodies = on;
-- End of the functions.
