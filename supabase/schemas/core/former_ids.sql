-- Pages choose the ids of new records. Letters, websites and files still speak of one that was deleted, and so do former
-- colleagues: whoever took its id would stand in its place. So what was unique in a table, an id, a key, a link or a public
-- name, stays with whom it belonged to.

-- What says whose a table's rows are: their workspace or company, else what they are a part of, else a person.
create or replace function app.place_sql(p_table regclass) returns text language sql stable set search_path = '' as $$
  with place as (
    select quote_ident(a.attname) as name, a.attnotnull, row_number() over (
      order by a.attname = 'workspace_id' desc, a.attname = 'company_id' desc, part.is_person, a.attnum) as n
    from pg_attribute a left join lateral (
      select k.confrelid = 'auth.users'::regclass as is_person from pg_constraint k
      where k.conrelid = p_table and k.confrelid <> p_table and k.contype = 'f' and k.confdeltype = 'c' and a.attnum = any (k.conkey)
      order by 1 limit 1
    ) part on true
    where a.attrelid = p_table and a.attnum > 0 and not a.attisdropped and a.attname <> 'id' and a.atttypid = 'uuid'::regtype
      and (a.attname in ('workspace_id', 'company_id') or part.is_person is not null)
  )
  select coalesce((select name from place where attnotnull order by n limit 1),
    (select 'coalesce(' || string_agg(name, ', ' order by n) || ')' from place))
$$;

-- Every table gets this from app.lock_table, but for those whose rows are nobody's: the backend alone writes them.
create or replace function app.keep_former(p_table regclass) returns void language plpgsql set search_path = '' as $$
declare
  v_place constant text := app.place_sql(p_table);
  v_column name;
begin
  if v_place is null then return; end if;
  for v_column in
    select distinct a.attname from pg_index i join pg_attribute a on a.attrelid = i.indrelid and a.attnum = i.indkey[0]
    where i.indrelid = p_table and i.indisunique and i.indnkeyatts = 1 and a.atttypid = case a.attname when 'id' then 'uuid'::regtype else 'text'::regtype end
  loop
    perform app.note_former(p_table, v_column, v_place);
  end loop;
end $$;

-- Nobody gets an id of this table a second time, not even whoever deleted the record.
create or replace function app.never_again(p_table regclass) returns void language sql set search_path = '' as $$
  select app.note_former(p_table, 'id', 'null::uuid')
$$;

create or replace function app.note_former(p_table regclass, p_column name, p_place text) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create or replace trigger former_%1$s_noted after delete on %2$s referencing old table as former_rows
    for each statement execute function app.note_former_rows(%1$L, %3$L)', p_column, p_table, p_place);
  execute format('create or replace trigger former_%1$s_refused after insert on %2$s referencing new table as new_rows
    for each statement execute function app.refuse_former_rows(%1$L, %3$L)', p_column, p_table, p_place);
  execute format('create or replace trigger former_%1$s_left after update of %1$I on %2$s for each row
    when (new.%1$I is distinct from old.%1$I) execute function app.leave_former(%1$L, %3$L)', p_column, p_table, p_place);
end $$;

-- The keys of rows, each with its place. Ids are kept as they are, anything else as its digest.
create or replace function app.former_keys(p_rows text, p_column text, p_place text) returns text
language sql immutable set search_path = '' as $$
  select format('(select %s as key, %s as place from %s) r',
    case p_column when 'id' then 'id' else format('md5(%L || %I)::uuid', p_column || ' ', p_column) end, p_place, p_rows)
$$;

-- Notes keys in the list that $1 names.
create or replace function app.note_keys(p_keys text) returns text language sql immutable set search_path = '' as $$
  select format('insert into app.former_ids (key, records, place) select key, $1, place from %s where key is not null
    on conflict (key, records) do update set place = excluded.place, noted_at = excluded.noted_at', p_keys)
$$;

-- Refuses keys that were somebody else's. A company that is set up anew may have the public name of the former one.
create or replace function app.refuse_keys(p_keys text, p_column text) returns text language sql immutable set search_path = '' as $$
  select format('select app.refuse_former() from %s join app.former_ids f on f.key = r.key and f.records = $1
    where f.place is null or f.place is distinct from r.place and (%L = ''id'' or app.home_of($1, f.place) is distinct from app.home_of($1, r.place)) limit 1',
    p_keys, p_column)
$$;

-- The table whose rows hold those of this one, where one column names their id.
create or replace function app.parent_of(p_records regclass) returns regclass language sql stable set search_path = '' as $$
  select k.confrelid from pg_constraint k join pg_attribute a on a.attrelid = k.conrelid and k.conkey = array[a.attnum]
    join pg_attribute held on held.attrelid = k.confrelid and k.confkey = array[held.attnum]
  where k.conrelid = p_records and k.contype = 'f' and quote_ident(a.attname) = app.place_sql(p_records) and held.attname = 'id' limit 1
$$;

-- Where the place of a table's rows belongs itself: a company to its workspace, also when it was deleted. A workspace, or a
-- person, is at home.
create or replace function app.home_of(p_records regclass, p_place uuid) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare
  v_parent constant regclass := app.parent_of(p_records);
  v_home uuid;
begin
  if app.place_sql(v_parent) is null then return p_place; end if;
  execute format('select %s from %s where id = $1', app.place_sql(v_parent), v_parent) into v_home using p_place;
  return coalesce(v_home, (select place from app.former_ids where key = p_place and records = v_parent), p_place);
end $$;

-- The workspace, company or person that everything belongs to in the end which lies in this place.
create or replace function app.root_of(p_records regclass, p_place uuid) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare v_parent constant regclass := app.parent_of(p_records);
begin
  if app.place_sql(p_records) in ('workspace_id', 'company_id') or app.place_sql(v_parent) is null then return p_place; end if;
  return app.root_of(v_parent, app.home_of(p_records, p_place));
end $$;

create or replace function app.refuse_former() returns void language plpgsql set search_path = '' as $$
begin
  raise exception 'This id, key or name belonged to something that was deleted. Take another one.' using errcode = '42501';
end $$;

create or replace function app.note_former_rows() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_place uuid;
  v_count int;
begin
  if not exists (select from former_rows) then return null; end if;
  execute app.note_keys(app.former_keys('former_rows', tg_argv[0], tg_argv[1])) using tg_relid;
  get diagnostics v_count = row_count;

  -- Where rows come and go without end, the latest of each place are enough. They are counted now and then.
  if random() < v_count / 10000.0 then
    execute format('select %s from former_rows group by 1 order by count(*) desc limit 1', tg_argv[1]) into v_place;
    delete from app.former_ids where records = tg_relid and place = v_place and noted_at < (
      select noted_at from app.former_ids where records = tg_relid and place = v_place order by noted_at desc offset 100000 limit 1);
  end if;
  return null;
end $$;

create or replace function app.refuse_former_rows() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Quicker than what follows, and almost always the end of it.
  if tg_argv[0] = 'id' then
    if not exists (select from new_rows n join app.former_ids f on f.key = n.id and f.records = tg_relid) then return null; end if;
  end if;
  execute app.refuse_keys(app.former_keys('new_rows', tg_argv[0], tg_argv[1]), tg_argv[0]) using tg_relid;
  return null;
end $$;

-- A row that takes another name leaves its former one behind.
create or replace function app.leave_former() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_keys constant text := app.former_keys(format('jsonb_populate_record(null::%s, $2)', tg_relid::regclass), tg_argv[0], tg_argv[1]);
begin
  execute app.refuse_keys(v_keys, tg_argv[0]) using tg_relid, to_jsonb(new);
  execute app.note_keys(v_keys) using tg_relid, to_jsonb(old);
  return null;
end $$;
