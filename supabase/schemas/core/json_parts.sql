-- Parts of a stored JSON value, each under a name of its own: "settings.colour", or "elements.<id>.width" for an item of
-- a list, which is found by its id. "elements.@order" is the order in which the items stand. The page reads and writes
-- parts in the same way (src/lib/jsonParts.ts).

-- Each part is looked for and written by itself, and that takes its time where there are thousands, or one lies very deep.
create or replace function app.json_path(p_name text) returns text[] language plpgsql immutable set search_path = '' as $$
declare v_path constant text[] := string_to_array(p_name, '.');
begin
  perform app.require_time();
  if cardinality(v_path) > 50 then raise exception 'Nothing lies that deep in a record.' using errcode = 'PT422'; end if;
  return case when strpos(p_name, '~') = 0 then v_path
    else array(select replace(replace(part, '~1', '.'), '~0', '~') from unnest(v_path) with ordinality p (part, n) order by n) end;
end $$;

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

-- The value with one part as it is wanted; null takes the part out. Nothing is written in an item that is gone.
create or replace function app.with_json_part(p_value jsonb, p_path text[], p_part jsonb) returns jsonb
language plpgsql immutable set search_path = '' as $$
declare
  v_name constant text := p_path[1];
  v_rest constant text[] := p_path[2:];
  v_next jsonb;
  v_place int;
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
  if v_rest = '{}' and p_part = 'null' then
    return (
      select coalesce(jsonb_agg(item order by n), '[]') from jsonb_array_elements(p_value) with ordinality i (item, n)
      where item ->> 'id' is distinct from v_name);
  end if;
  v_place := (select n - 1 from jsonb_array_elements(p_value) with ordinality i (item, n) where item ->> 'id' = v_name order by n limit 1);
  return case when v_place is not null then jsonb_set(p_value, array[v_place::text], app.with_json_part(p_value -> v_place, v_rest, p_part))
    when v_rest = '{}' then p_value || jsonb_build_array(p_part) else p_value end;
end $$;

-- The item in which a part lies, where somebody has taken it out of its list.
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

-- What is to be written in a row, its parts put into their columns.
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
