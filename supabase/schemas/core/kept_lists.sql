-- Rows that several people edit at once. The page's side is src/core/live/; it keeps a copy on the device, so it
-- asks what changed since, and sends changes again whose answer was lost.

-- From here on the table is such a list, one for each record that the scope column names: 'workspace_id' makes
-- one list for a workspace. Who may read that record hears that something changed; the rows themselves stay under
-- the table's own rules.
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
  insert into app.kept_records (kind) select relname from pg_class where oid = v_parent on conflict do nothing;
  execute format('create policy %1$I on public.kept_changes for select to authenticated using (list = %1$L and %2$s)', v_list,
    -- Guests read a workspace's name, and not what is in it.
    case when v_parent = 'public.workspaces'::regclass then 'scope_id = any ((select app.my_workspaces())::uuid[])'
      else format('exists (select from %s where id = scope_id)', v_parent) end);
  execute format('create trigger keep_added after insert on %s referencing new table as changed_rows
    for each statement execute function app.note_kept_change(%L)', p_table, p_scope);
  execute format('create trigger keep_changed after update on %s referencing old table as former_rows new table as changed_rows
    for each statement execute function app.note_kept_change(%L)', p_table, p_scope);
  execute format('create trigger keep_removed after delete on %s referencing old table as changed_rows
    for each statement execute function app.note_kept_change(%L)', p_table, p_scope);
end $$;

-- One line for each statement and list, however many rows it touches.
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

-- Of some lists guests read what somebody let them see. Which rows these are, the table's own rules say.
create or replace function app.lets_guest_read(p_list text, p_workspace_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from app.ask('list_for_guest', jsonb_build_object('workspace_id', p_workspace_id, 'list', p_list)) where answer = 'true')
$$;
grant execute on function app.lets_guest_read(text, uuid) to authenticated;

-- Or whoever was removed would see an empty list, and be told that a colleague deleted what they wrote in.
create or replace function app.require_kept_list(p_list app.kept_lists, p_scope uuid) returns void
language plpgsql stable set search_path = '' as $$
declare v_is_open boolean;
begin
  execute format('select exists (select from public.%I where id = $1)', p_list.parent) into v_is_open using p_scope;
  v_is_open := v_is_open and (p_list.parent <> 'workspaces' or p_scope = any (app.my_workspaces()) or app.lets_guest_read(p_list.list, p_scope));
  if not v_is_open then
    raise exception 'This isn''t shared with you any more, or it no longer exists.' using errcode = '42501';
  end if;
end $$;

-- Whoever loses a workspace or gets another role in it hears of it at once, in a list of their own: their device still
-- shows what they could read.
create or replace function app.tell_access() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_kept_change('access', old.user_id, null, '');
  return null;
end $$;

-- The records of these kinds among some ids, whoever may read them.
create or replace function app.existing_records(p_kind text, p_ids uuid[]) returns setof uuid
language plpgsql stable security definer set search_path = '' as $$
begin
  if not exists (select from app.kept_records where kind = p_kind) then return; end if;
  return query execute format('select id from public.%I where id = any ($1)', p_kind) using p_ids;
end $$;
grant execute on function app.existing_records(text, uuid[]) to authenticated;

-- Which records the caller may still read, of those whose content stays on devices. What is missing in the answer is
-- gone, or no such record. Guests read a workspace's name, and not what is in it: it is neither open nor closed.
create or replace function public.open_records(p_ids uuid[]) returns table (id uuid, is_open boolean)
language plpgsql stable set search_path = '' as $$
declare v_kind text;
begin
  for v_kind in select kind from app.kept_records loop
    return query execute format('select k, exists (select from public.%I r where r.id = k) and %s from app.existing_records(%L, $1) k',
      v_kind, case v_kind when 'workspaces' then 'nullif(k = any (app.my_workspaces()), false)' else 'true' end, v_kind) using p_ids;
  end loop;
end $$;
select app.offer('public.open_records(uuid[])', 'authenticated');

-- The rows that were added, changed or removed since an earlier answer, but for what the asking window wrote
-- itself. Null where that is too long ago to know, or so much that the list is read anew.
-- Transactions end in another order than they begin. So the next question goes back to the oldest that still ran.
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
begin
  perform app.require_kept_list(app.kept_list(p_list), p_scope);
  return app.changed_since(p_list, p_scope, p_since, p_writer);
end $$;
select app.offer('public.read_kept_changes(text,uuid,text,text)', 'authenticated');

-- The rows of a list in few answers, each as its values in the order of `columns`. An answer ends after some thousand
-- rows, or where they are long: then `is_last` is false, and the next one begins after its last id.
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

-- Begins a change that may have arrived before. Null the first time; after that what came of it, and there is
-- nothing left to do. The session may be somebody else's by now, who didn't write this.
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

-- What a change finds in the rows that it touches: fields that somebody else changed since its author saw them, as
-- they are now, and rows that are gone. Nobody may come in between, so they are locked; in one order for everyone,
-- or two people would wait for each other. Parts of a JSON column ("settings.colour") are compared by themselves, and
-- given back within their columns. Of fields that stand or fall together none is written where one is disputed.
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

-- Stores one change of a kept list, whole or not at all, but for what somebody else changed since:
--   added    [{id, ...}]              new rows
--   changed  {row: {column: value}}   the other columns stay, and so do other parts of "column.part"
--   removed  [row]
--   before   {row: {column: value}}   what its author saw there
--   together [[column]]               which of them stand or fall together
--   is_undo  true                     it takes something back, which sets off no rules
-- Answers with the values that were disputed, as they are now, with the rows that are gone, and with those that
-- stayed because somebody wrote in them since.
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
  perform app.require_kept_list(v_list, p_scope);
  perform set_config('app.writer', coalesce(p_writer, ''), true), set_config('app.is_undo', coalesce(p_change ->> 'is_undo', ''), true);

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
  perform set_config('app.writer', '', true), set_config('app.is_undo', '', true);
  return app.end_change(p_change_id, v_outcome);
end $$;
select app.offer('public.change_kept_rows(text,uuid,uuid,jsonb,uuid,text)', 'authenticated');
