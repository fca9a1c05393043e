-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.hold_entries(p_table text) returns void
language plpgsql set search_path = '' as $$
declare v_table constant text := format('public.%I', p_table);
begin
  execute format('create table %s (
    id uuid primary key default gen_random_uuid(),
    workspace_id uuid not null references public.workspaces (id) on delete cascade,
    kind text not null check (kind ~ ''^[a-z][a-z0-9_]{0,63}$''),
    data jsonb not null default ''{}'' check (jsonb_typeof(data) = ''object'' and octet_length(data::text) <= 1000000),
    created_by uuid references auth.users (id) on delete set null,
    created_at timestamptz not null default now(),
    updated_at timestamptz not null default now()
  )', v_table);
  execute format('create index on %s (workspace_id, kind)', v_table);
  execute format('create index on %s (created_by) where created_by is not null', v_table);
  perform app.touches(v_table);
  perform app.protect_workspace(v_table);
  perform app.keep_list(v_table, 'workspace_id');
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
      select d.disputed || coalesce(jsonb_object_agg(name, case when name like '%%.%%' then app.json_part(f.now, app.json_path(name)) else f.now -> name end) filter (where w.fields ? name), '{}') as disputed
      from jsonb_array_elements($6) own cross join jsonb_array_elements_text(own) name
      where exists (select from jsonb_array_elements_text(own) other where d.disputed ? other)
    ) t on d.disputed is not null
  $q$, v_columns, v_table, p_list.scope)
  using v_changed, v_removed, v_ids, p_scope, coalesce(p_change -> 'before', '{}'), coalesce(p_change -> 'together', '[]');
end $$;
set check_function_bodies = on;
-- End of the functions.
