-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.notice_to_mail(p_id uuid) returns setof public.notices language plpgsql set search_path = '' as $$
declare v_user_id constant uuid := (select user_id from public.notices where id = p_id and not is_read);
begin
  if v_user_id is null then return; end if;
  perform app.act_as(v_user_id);
  return query select * from public.notices where id = p_id;
  perform app.act_as(null);
end $$;

select app.offer('public.notice_to_mail(uuid)', 'service_role');

create or replace function app.json_path(p_name text) returns text[] language plpgsql immutable set search_path = '' as $$
declare v_path constant text[] := string_to_array(p_name, '.');
begin
  perform app.require_time();
  if cardinality(v_path) > 50 then raise exception 'Nothing lies that deep in a record.' using errcode = 'PT422'; end if;
  return case when strpos(p_name, '~') = 0 then v_path
    else array(select replace(replace(part, '~1', '.'), '~0', '~') from unnest(v_path) with ordinality p (part, n) order by n) end;
end $$;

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

create or replace function app.end_long_statement() returns trigger language plpgsql set search_path = '' as $$
begin
  perform app.require_time();
  return coalesce(new, old);
end $$;

create or replace function app.require_time() returns void language plpgsql set search_path = '' as $$
begin
  if clock_timestamp() > statement_timestamp() + interval '4 seconds'
    and nullif(current_setting('request.jwt.claims', true), '')::jsonb ->> 'role' in ('anon', 'authenticated')
    and clock_timestamp() > statement_timestamp() + coalesce(nullif(current_setting('app.patience', true), ''), '4 seconds')::interval
  then
    raise exception 'This takes too long at once. Nothing of it was stored: try it in smaller parts.' using errcode = '57014';
  end if;
end $$;
set check_function_bodies = on;
-- End of the functions.
