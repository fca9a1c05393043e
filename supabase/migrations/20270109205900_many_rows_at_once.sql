-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.read_kept_rows(p_list text, p_scope uuid, p_after uuid default null)
returns json language plpgsql stable set search_path = ''
-- Not knowing how many rows a caller may see, the planner would sort the whole table for each answer.
set enable_sort = off set enable_bitmapscan = off as $$
declare
  v_list constant app.kept_lists := app.kept_list(p_list);
  v_table constant regclass := format('public.%I', p_list);
  v_columns constant name[] := array(
    select attname from pg_attribute
    where attrelid = v_table and attnum > 0 and not attisdropped and attname <> v_list.scope
      and has_column_privilege(v_table, attnum, 'select')
    order by attname <> 'id', attnum);
  v_answer text;
begin
  execute format($q$
    select '{"columns":' || to_json($3) || ',"is_last":' || to_json(count(*) < 10000 and coalesce(max(total), 0) < 16000000)
      || ',"rows":[' || coalesce(string_agg(line, ',' order by id), '') || ']}'
    from (
      select *, sum(octet_length(line)) over (order by id) as total from (
        select id, json_build_array(%1$s)::text as line from %2$s where %3$I = $1 %4$s order by id limit 10000
      ) r
    ) r where total - octet_length(line) < 16000000 $q$,
    (select string_agg(quote_ident(name), ', ') from unnest(v_columns) name), v_table, v_list.scope,
    case when p_after is not null then 'and id > $2' end)
  into v_answer using p_scope, p_after, v_columns;
  return v_answer;
end $$;

select app.offer('public.read_kept_rows(text,uuid,uuid)', 'authenticated');

create or replace function public.am_held_back(p_workspace_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select p_workspace_id = any (app.ask_where('held_back'))
$$;

select app.offer('public.am_held_back(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
