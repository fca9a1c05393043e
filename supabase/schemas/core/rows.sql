-- Keeps updated_at honest without trusting the writer.
create or replace function app.touch() returns trigger language plpgsql set search_path = '' as $$
begin
  new.updated_at := now();
  return new;
end $$;

create or replace function app.touches(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create trigger touch before update on %s for each row execute function app.touch()', p_table);
end $$;

-- A stored list, or an empty one where something else is stored.
create or replace function app.list(p_value jsonb) returns jsonb language sql immutable set search_path = '' as $$
  select case jsonb_typeof(p_value) when 'array' then p_value else '[]' end
$$;

-- Hosted projects let everyone call a new function; this names exactly who may.
create or replace function app.offer(p_function regprocedure, variadic p_roles text[]) returns void
language plpgsql set search_path = '' as $$
declare v_role text;
begin
  execute format('revoke all on function %s from public, anon, authenticated, service_role', p_function);
  foreach v_role in array p_roles || 'service_role'::text loop
    execute format('grant execute on function %s to %I', p_function, v_role);
  end loop;
end $$;

create or replace function app.role_rank(p_role text) returns int language sql immutable set search_path = '' as $$
  select case p_role when 'owner' then 4 when 'admin' then 3 when 'editor' then 2 when 'guest' then 0 else 1 end
$$;

-- Rows that belong to one person. What tells of a workspace, such as notices, is for those who have a place there: p_least is
-- the lowest role that does.
create or replace function app.protect_personal(p_table regclass, p_owner text default 'user_id', p_least text default 'viewer') returns void
language plpgsql set search_path = '' as $$
begin
  perform app.lock_table(p_table);
  execute format('create policy own on %s to authenticated
    using (%I = (select auth.uid())) with check (%I = (select auth.uid()))', p_table, p_owner, p_owner);
  if exists (select from pg_attribute where attrelid = p_table and attname = 'workspace_id' and not attisdropped) then
    perform app.keep_to_members(p_table, p_least);
    perform app.keep_in_workspace(p_table);
  end if;
end $$;

create or replace function app.keep_to_members(p_table regclass, p_least text) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create policy of_members on %s as restrictive to authenticated
    using (workspace_id is null or workspace_id = any ((select app.my_workspaces(%L))::uuid[]))', p_table, p_least);
end $$;

-- A record may only point to records of its own company, so every link carries company_id.
create or replace function app.link(p_table regclass, p_column text, p_target regclass) returns void
language plpgsql set search_path = '' as $$
begin
  execute format('alter table %s add foreign key (%I, company_id) references %s (id, company_id) on delete set null (%I)',
    p_table, p_column, p_target, p_column);
  execute format('create index on %s (%I) where %I is not null', p_table, p_column, p_column);
end $$;

-- From here on, open pages hear of the table's changes, each reader of the rows they may read. Every table that the page
-- lists is announced.
create or replace function app.announce(variadic p_tables regclass[]) returns void language plpgsql set search_path = '' as $$
declare v_table regclass;
begin
  foreach v_table in array p_tables loop
    continue when exists (
      select from pg_publication_rel r join pg_publication p on p.oid = r.prpubid
      where p.pubname = 'supabase_realtime' and r.prrelid = v_table);
    execute format('alter publication supabase_realtime add table %s', v_table);
  end loop;
end $$;

-- Each row names the version it was worked out from ("seen"); a row without one is new.
create or replace function app.write_rows(p_table regclass, p_company_id uuid, p_rows jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v_row jsonb;
  v_columns text;
  v_found int;
begin
  for v_row in select * from jsonb_array_elements(coalesce(p_rows, '[]')) loop
    select string_agg(quote_ident(key), ', ') into v_columns
    from jsonb_object_keys(v_row - 'seen' - 'company_id' - 'performed_by') key;
    if v_row ->> 'seen' is null then
      execute format(
        'insert into %1$s (company_id, %2$s) select $1, %2$s from jsonb_populate_record(null::%1$s, $2)',
        p_table, v_columns) using p_company_id, v_row;
    else
      execute format(
        'update %1$s t set (%2$s) = (select %2$s from jsonb_populate_record(null::%1$s, $2))
         where t.company_id = $1 and t.id = ($2 ->> ''id'')::uuid and t.updated_at = ($2 ->> ''seen'')::timestamptz',
        p_table, v_columns) using p_company_id, v_row;
      get diagnostics v_found = row_count;
      if v_found = 0 then
        raise exception 'Someone else changed these records in the meantime. Look at them again and repeat the change.'
          using errcode = 'PT409';
      end if;
    end if;
  end loop;
end $$;

-- Writes the caller and this moment wherever a row says who did something and when. The first list
-- names the columns that are written once, with the row; the second those that come with a later act,
-- such as an approval: when the status reaches it, or when the row is given any new value there.
create or replace function app.stamp_row() returns trigger language plpgsql set search_path = '' as $$
declare
  v_once constant text[] := tg_argv[0];
  v_new constant jsonb := to_jsonb(new);
  v_old constant jsonb := case when tg_op = 'UPDATE' then to_jsonb(old) else '{}' end;
  v_status constant text := case
    when v_new -> 'status' is distinct from v_old -> 'status' then v_new ->> 'status' end;
  v_decides constant boolean := v_status = any ('{approved,accepted,declined,rejected,denied}');
  v_stamps jsonb := '{}';
  v_column text;
  v_act text;
  v_stamp jsonb;
begin
  foreach v_column in array v_once || tg_argv[1]::text[] loop
    v_act := left(v_column, -3);
    v_stamp := case when v_column like '%\_at' then to_jsonb(now()) else coalesce(to_jsonb(auth.uid()), 'null') end;
    if v_column = any (v_once) then
      if tg_op = 'UPDATE' then v_stamp := v_old -> v_column; end if;
    elsif v_act = 'decided' and v_status = 'pending' then
      v_stamp := 'null';
    elsif v_act = 'updated' or v_act = v_status or v_act = 'decided' and v_decides then
      null;
    elsif v_new ->> v_column is null or v_new -> v_column = v_old -> v_column then
      continue;
    end if;
    continue when v_stamp = v_new -> v_column;
    continue when v_column like '%\_at' and tg_op = 'INSERT' and v_new ->> v_column is not null
      -- What comes from a backup has happened already. Elsewhere, a company may be a customer's name.
      and (current_setting('app.restoring', true) = 'on' or app.is_new_company(app.as_id(v_new ->> 'company_id')));
    v_stamps := v_stamps || jsonb_build_object(v_column, v_stamp);
  end loop;
  return jsonb_populate_record(new, v_stamps);
end $$;

-- Finds the columns of a table that say who did something (they name a user) and when, and has the
-- database write them for everyone but the backend itself. Every app.protect_* does this. After adding
-- such a column to an older table, call it again; p_chosen names those that people do fill in, such as
-- a time of publishing that may lie ahead.
create or replace function app.stamp(p_table regclass, p_chosen text[] default '{}') returns void
language plpgsql set search_path = '' as $$
declare
  v_once text[];
  v_acts text[];
begin
  with found as (
    select a.attname::text as name, left(a.attname, -3) as act, right(a.attname, 2) as kind, d.adbin is not null as is_filled,
      case right(a.attname, 2)
        when 'at' then a.atttypid = 'timestamptz'::regtype
        else coalesce(
          (select k.confrelid = 'auth.users'::regclass from pg_constraint k
           where k.conrelid = a.attrelid and k.contype = 'f' and k.conkey = array[a.attnum]),
          a.attname = 'created_by' or pg_get_expr(d.adbin, d.adrelid) like '%auth.uid()%', false)
      end as fits
    from pg_attribute a left join pg_attrdef d on d.adrelid = a.attrelid and d.adnum = a.attnum
    where a.attrelid = p_table and a.attnum > 0 and not a.attisdropped and a.attname ~ '_(by|at)$'
      and a.attname <> all (p_chosen)
  ), stamped as (
    select name, (is_filled or act = 'created') and act <> 'updated' as is_once from found
    where fits and (
      kind = 'by' or act = any (array['created', 'updated', 'requested', 'decided', 'approved', 'signed', 'accepted'])
      or act in (select act from found where kind = 'by' and fits))
  )
  select coalesce(array_agg(name) filter (where is_once), '{}'), coalesce(array_agg(name) filter (where not is_once), '{}')
  into v_once, v_acts from stamped;
  execute format('drop trigger if exists authorship on %s', p_table);
  if v_once || v_acts = '{}' then return; end if;
  -- Its name comes before those of the other triggers, which then see the stamped row.
  execute format('create trigger authorship before insert or update on %s for each row
    when (current_user in (''anon'', ''authenticated'')) execute function app.stamp_row(%L, %L)', p_table, v_once, v_acts);
end $$;

-- A link that people choose could be one that somebody once shared. So the database makes the tokens of all links, and nobody
-- else changes one.
create or replace function app.make_tokens(p_table regclass) returns void language plpgsql set search_path = '' as $$
declare v_column name;
begin
  for v_column in
    select a.attname from pg_attribute a join pg_attrdef d on d.adrelid = a.attrelid and d.adnum = a.attnum
    where a.attrelid = p_table and a.attname like '%token' and a.attgenerated = '' and pg_get_expr(d.adbin, d.adrelid) like '%gen_random_uuid()%'
  loop
    execute format('create or replace trigger make_%1$s before insert or update of %1$I on %2$s for each row
      when (current_user in (''anon'', ''authenticated'')) execute function app.make_token(%1$L)', v_column, p_table);
  end loop;
end $$;

create or replace function app.make_token() returns trigger language plpgsql set search_path = '' as $$
begin
  return jsonb_populate_record(new, jsonb_build_object(tg_argv[0], case tg_op
    when 'INSERT' then replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '')
    else to_jsonb(old) ->> tg_argv[0] end));
end $$;

-- Limits count rows, and what hangs on a row may take a thousand times as long as on another. So a person's statement ends
-- after some seconds wherever it is, before a row or in what follows from one, and nothing of it stays. Its code is the one
-- that a server has for this, and pages send the same again in smaller parts.
create or replace function app.limit_time(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create or replace trigger in_time before insert or update or delete on %s for each row
    when (clock_timestamp() > statement_timestamp() + interval ''4 seconds'') execute function app.end_long_statement()', p_table);
  execute format('create or replace trigger still_in_time after insert or update or delete on %s for each row
    execute function app.end_long_statement()', p_table);
end $$;

create or replace function app.end_long_statement() returns trigger language plpgsql set search_path = '' as $$
begin
  perform app.require_time();
  return coalesce(new, old);
end $$;

-- The same for a function that works long before it writes. Where other programs keep the processor from its work, the host
-- says by "app.pace" how many times longer everything takes.
create or replace function app.require_time() returns void language plpgsql set search_path = '' as $$
begin
  if clock_timestamp() > statement_timestamp() + interval '4 seconds'
    and nullif(current_setting('request.jwt.claims', true), '')::jsonb ->> 'role' in ('anon', 'authenticated')
    and clock_timestamp() > statement_timestamp() + coalesce(nullif(current_setting('app.patience', true), ''), '4 seconds')::interval
      * coalesce(nullif(current_setting('app.pace', true), '')::float, 1)
  then
    raise exception 'This takes too long at once. Nothing of it was stored: try it in smaller parts.' using errcode = '57014';
  end if;
end $$;

create or replace function app.lock_table(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('alter table %s enable row level security', p_table);
  execute format('revoke all on %s from anon', p_table);
  execute format('grant select, insert, update, delete on %s to authenticated', p_table);
  execute format('grant all on %s to service_role', p_table);
  perform app.stamp(p_table);
  perform app.make_tokens(p_table);
  perform app.keep_former(p_table);
  perform app.keep_in_place(p_table);
  perform app.keep_days_readable(p_table);
  perform app.limit_time(p_table);
end $$;

-- The database knows days that no page can read: "infinity", and those before our era or after the year 9999. A single one
-- would take the whole list from everyone who opens it.
create or replace function app.keep_days_readable(p_table regclass) returns void language plpgsql set search_path = '' as $$
declare
  v_readable constant text := (
    select string_agg(format('%I between ''0001-01-01'' and ''9999-12-31''', attname), ' and ') from pg_attribute
    where attrelid = p_table and attnum > 0 and not attisdropped and atttypid in ('date'::regtype, 'timestamptz'::regtype));
begin
  execute format('alter table %s drop constraint if exists days_readable', p_table);
  if v_readable is null then return; end if;
  execute format('alter table %s add constraint days_readable check (%s) not valid', p_table, v_readable);
end $$;

-- Takes columns out of sight for everyone but the backend. Whoever reads the table names the others.
-- A column added later is granted by calling this again.
create or replace function app.hide_columns(p_table regclass, variadic p_columns text[]) returns void
language plpgsql set search_path = '' as $$
begin
  execute format('revoke select on %s from authenticated', p_table);
  execute format('grant select (%s) on %s to authenticated', (
    select string_agg(quote_ident(attname), ', ') from pg_attribute
    where attrelid = p_table and attnum > 0 and not attisdropped and attname <> all (p_columns)
  ), p_table);
end $$;

-- Two spellings of one name.
create or replace function app.name_key(p_name text) returns text language sql immutable set search_path = '' as $$
  select lower(regexp_replace(trim(p_name), '\s+', ' ', 'g'))
$$;

-- Adds many rows at once, each with the columns that it names and the table has.
create or replace function app.add_records(p_table regclass, p_company_id uuid, p_rows jsonb) returns int
language plpgsql set search_path = '' as $$
declare
  v record;
  v_count int;
  v_all int := 0;
begin
  for v in
    select columns, jsonb_agg(item order by n) as items
    from (
      select n, item, (
        select string_agg(quote_ident(attname), ', ' order by attnum) from pg_attribute
        where attrelid = p_table and attnum > 0 and not attisdropped and attname <> 'company_id' and item ? attname::text
      ) as columns
      from jsonb_array_elements(app.list(p_rows)) with ordinality e (item, n)
    ) r
    group by columns order by min(n)
  loop
    execute format('insert into %1$s (company_id, %2$s) select $1, %2$s from jsonb_populate_recordset(null::%1$s, $2)',
      p_table, v.columns) using p_company_id, v.items;
    get diagnostics v_count = row_count;
    v_all := v_all + v_count;
  end loop;
  return v_all;
end $$;

create or replace function app.as_id(p_text text) returns uuid language sql immutable set search_path = '' as $$
  select case when p_text ~* '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$' then p_text::uuid end
$$;

-- One condition for who reads a table's rows, and one for who writes them, whichever way they write.
create or replace function app.protect_by(p_table regclass, p_read text, p_write text) returns void
language plpgsql set search_path = '' as $$
begin
  perform app.lock_table(p_table);
  execute format('create policy read on %s for select to authenticated using (%s)', p_table, p_read);
  execute format('create policy add on %s for insert to authenticated with check (%s)', p_table, p_write);
  execute format('create policy change on %s for update to authenticated using (%s)', p_table, p_write);
  execute format('create policy remove on %s for delete to authenticated using (%s)', p_table, p_write);
end $$;

-- Whoever edits in two workspaces could otherwise carry a record from one to the other, and go on reading and
-- deleting it there after they were removed from the first.
create or replace function app.stay_in_workspace() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception 'This stays in its workspace.' using errcode = '42501';
end $$;

create or replace function app.keep_in_workspace(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create or replace trigger keep_workspace before update of workspace_id on %s for each row
    when (new.workspace_id is distinct from old.workspace_id) execute function app.stay_in_workspace()', p_table);
end $$;

-- The same for what is part of a company, a page or a document: it may move to another page, but neither to one of another
-- workspace nor to another company.
create or replace function app.keep_in_place(p_table regclass) returns void language plpgsql set search_path = '' as $$
declare v_place constant text := app.place_sql(p_table);
begin
  if v_place = 'workspace_id' then
    perform app.keep_in_workspace(p_table);
  elsif v_place ~ '^\w+$' and app.parent_of(p_table) is distinct from 'auth.users'::regclass then
    execute format('create or replace trigger keep_place before update of %1$s on %2$s for each row
      when (new.%1$s is distinct from old.%1$s) execute function app.stay_in_place(%1$L)', v_place, p_table);
  end if;
end $$;

create or replace function app.stay_in_place() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if app.root_of(tg_relid, (to_jsonb(new) ->> tg_argv[0])::uuid) is distinct from app.root_of(tg_relid, (to_jsonb(old) ->> tg_argv[0])::uuid) then
    raise exception 'This stays in its workspace.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.protect_workspace(
  p_table regclass, p_read text default 'viewer', p_write text default 'editor'
) returns void language plpgsql set search_path = '' as $$
declare
  v_may constant text := 'workspace_id = any ((select app.my_workspaces(%L))::uuid[])';
begin
  perform app.protect_by(p_table, format(v_may, p_read), format(v_may, p_write));
  perform app.keep_in_workspace(p_table);
end $$;
