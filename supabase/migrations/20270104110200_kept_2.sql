-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
  where name in (select jsonb_object_keys(b.value) from jsonb_each(coalesce(p_change -> 'before', '{}')) b);
  return query execute format($q$
    with wanted as materialized (
      select key::uuid as id, false as is_removed, value as fields from jsonb_each($1)
      union all select id, true, '{}' from unnest($2) id
    ), found as materialized (
      select r.id, to_jsonb(r) as now from (select id%1$s from %2$s where id = any ($3) and %3$I = $4) r
    )
    select w.id, w.is_removed, f.id is null,
      w.fields - array(select jsonb_object_keys(d.disputed) where d.disputed is not null), d.disputed
    from wanted w left join found f using (id)
    left join lateral (
      select jsonb_object_agg(name, f.now -> name) as disputed
      -- Written as the columns have it, so that 1.50 and 1.5 are one number.
      from (select to_jsonb(jsonb_populate_record(null::%2$s, w.fields)) as typed,
        to_jsonb(jsonb_populate_record(null::%2$s, $5 -> w.id::text)) as seen offset 0) v
      cross join jsonb_object_keys($5 -> w.id::text) name
      where f.now -> name <> v.seen -> name and (w.is_removed or f.now -> name <> v.typed -> name)
    ) d on f.id is not null and $5 ? w.id::text
  $q$, v_columns, v_table, p_list.scope) using v_changed, v_removed, v_ids, p_scope, coalesce(p_change -> 'before', '{}');
end $$;

create or replace function public.change_kept_rows(
  p_list text, p_scope uuid, p_change_id uuid, p_change jsonb, p_author uuid, p_writer text default ''
) returns jsonb language plpgsql set search_path = '' as $$
declare
  v_list constant app.kept_lists := app.kept_list(p_list);
  v_outcome jsonb := app.begin_change(p_change_id, p_author);
  v_table constant text := format('public.%I', p_list);
  v_names constant text[] := array(
    select attname::text from pg_attribute
    where attrelid = v_table::regclass and attnum > 0 and not attisdropped and attname not in ('id', v_list.scope));
  v record;
  v_settled jsonb;
  v_count bigint;
begin
  if v_outcome is not null then return v_outcome; end if;
  perform set_config('app.writer', coalesce(p_writer, ''), true);

  -- Rows with the same columns are written together.
  for v in
    select columns, jsonb_agg(row) as rows from jsonb_array_elements(coalesce(p_change -> 'added', '[]')) row
    cross join lateral (select coalesce(string_agg(', ' || quote_ident(name), ''), '') as columns from unnest(v_names) name where row ? name) c
    group by columns
  loop
    execute format('insert into %1$s (id, %2$I%3$s) select id, $1%3$s from jsonb_populate_recordset(null::%1$s, $2) on conflict (id) do nothing',
      v_table, v_list.scope, v.columns) using p_scope, v.rows;
  end loop;

  select coalesce(jsonb_agg(to_jsonb(s)), '[]') into v_settled from app.settle_kept_rows(v_list, p_scope, v_names, p_change) s;
  select jsonb_build_object(
    'disputed', coalesce(jsonb_object_agg(s.id, s.disputed) filter (where s.disputed <> '{}' and not s.is_removed), '{}'),
    'gone', coalesce(jsonb_agg(s.id) filter (where s.is_gone and not s.is_removed), '[]'),
    'stayed', coalesce(jsonb_agg(s.id) filter (where s.disputed <> '{}' and s.is_removed), '[]')
  ) into v_outcome
  from jsonb_to_recordset(v_settled) s (id uuid, is_removed boolean, is_gone boolean, disputed jsonb);

  for v in
    select is_removed, columns, jsonb_agg(jsonb_build_object('id', s.id, 'fields', s.fields)) as rows, count(*)
    from jsonb_to_recordset(v_settled) s (id uuid, is_removed boolean, is_gone boolean, fields jsonb, disputed jsonb)
    cross join lateral (select string_agg(quote_ident(name), ', ') as columns from unnest(v_names) name where s.fields ? name) c
    where not is_gone and (columns is not null or is_removed and disputed is null)
    group by is_removed, columns
  loop
    if v.is_removed then
      execute format('delete from %s t using jsonb_to_recordset($1) s (id uuid) where t.id = s.id and t.%I = $2', v_table, v_list.scope)
      using v.rows, p_scope;
    else
      execute format('update %1$s t set (%2$s) = (select %2$s from jsonb_populate_record(null::%1$s, s.fields))
        from jsonb_to_recordset($1) s (id uuid, fields jsonb) where t.id = s.id and t.%3$I = $2', v_table, v.columns, v_list.scope)
      using v.rows, p_scope;
    end if;
    get diagnostics v_count = row_count;
    if v_count < v.count then raise exception 'You may not change this.' using errcode = '42501'; end if;
  end loop;
  perform set_config('app.writer', '', true);
  return app.end_change(p_change_id, v_outcome);
end $$;

select app.offer('public.change_kept_rows(text,uuid,uuid,jsonb,uuid,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
