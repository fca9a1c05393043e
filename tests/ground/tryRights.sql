-- Puts one row into every table and tries, as one person after the other, what each of them can do with
-- it. All of it happens inside the database, so that hundreds of tables take seconds.
create schema probe;

create table probe.tables (name text primary key, fits text, columns text[], values text[], is_company boolean);

create function probe.fill(p_scopes jsonb) returns void language plpgsql as $$
declare
  v record;
  v_fits text;
  v_found boolean;
begin
  -- What stands in each column that leads somewhere: the row of the table that it names.
  create temp table links as
  select c.relname::text as name, a.attname::text as column, quote_literal(coalesce(
    p_scopes ->> coalesce(k.target || '.' || k.target_column, a.attname),
    case when a.attname = 'id' and a.atttypid = 'uuid'::regtype then coalesce(p_scopes ->> (c.relname || '.id'), md5(c.relname)) end,
    case when k.target_column = 'id' then md5(k.target) end,
    case when p.is_key then case
      when a.atttypid = 'uuid'::regtype then md5(c.relname)
      when a.atttypid = any ('{date,timestamptz}'::regtype[]) then 'today'
      else coalesce((select min(enumlabel) from pg_enum where enumtypid = a.atttypid), '1') end end
  )) as value,
    k.target = 'sharewick_companies' as is_company
  from pg_class c join pg_attribute a on a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped
  cross join lateral (select exists (
    select from pg_index i where i.indrelid = c.oid and i.indisprimary and a.attnum = any (i.indkey)) as is_key) p
  left join lateral (
    select t.relname as target, b.attname as target_column
    from pg_constraint f join pg_class t on t.oid = f.confrelid
    join pg_attribute b on b.attrelid = t.oid and b.attnum = f.confkey[array_position(f.conkey, a.attnum)]
    where f.conrelid = c.oid and f.contype = 'f' and a.attnum = any (f.conkey)
    order by b.attname = 'id' desc, t.relname limit 1
  ) k on true
  where c.relnamespace = 'public'::regnamespace and c.relkind in ('r', 'p') and (a.atttypid = 'uuid'::regtype or p.is_key);

  -- Nothing else that a table asks of its rows matters here.
  for v in select conrelid::regclass as t, conname from pg_constraint
    where connamespace = 'public'::regnamespace and contype in ('c', 'f')
  loop execute format('alter table %s drop constraint %I', v.t, v.conname); end loop;
  for v in select c.oid::regclass as t, a.attname from pg_attribute a join pg_class c on c.oid = a.attrelid
    where c.relnamespace = 'public'::regnamespace and c.relkind = 'r' and a.attnum > 0 and a.attnotnull and not a.attisdropped
      and not exists (select from pg_index i where i.indrelid = c.oid and i.indisprimary and a.attnum = any (i.indkey))
  loop execute format('alter table %s alter column %I drop not null', v.t, v.attname); end loop;

  for v in select l.name, array_agg(l.column order by l.column) as columns, array_agg(l.value order by l.column) as values,
      coalesce(bool_or(l.is_company), false) or l.name = 'sharewick_companies' as is_company
    from links l where l.value is not null group by l.name
  loop
    execute format('insert into public.%I (%s) overriding system value values (%s) on conflict do nothing', v.name,
      (select string_agg(quote_ident(c), ', ') from unnest(v.columns) c), array_to_string(v.values, ', '));
    -- Where there was a row before, it is known by what it belongs to.
    for v_fits in
      select string_agg(format('%I = %s', c, x), ' and ') from unnest(v.columns, v.values) u (c, x) where c = 'id'
      union all
      select string_agg(format('%I = %s', c, x), ' and ') from unnest(v.columns, v.values) u (c, x) where c <> 'id'
    loop
      continue when v_fits is null;
      execute format('select exists (select from public.%I where %s)', v.name, v_fits) into v_found;
      exit when v_found;
    end loop;
    if v_found then insert into probe.tables values (v.name, v_fits, v.columns, v.values, v.is_company); end if;
  end loop;
  -- Of the triggers, only those that stamp authors take part from here on.
  for v in select tgrelid::regclass as t from pg_trigger where tgname = 'authorship'
  loop execute format('alter table %s enable always trigger authorship', v.t); end loop;
end $$;

-- Runs a statement as someone and undoes it; tells how many rows it found, or null where it was refused.
create function probe.attempt(p_claims jsonb, p_before text, p_statement text) returns int language plpgsql as $$
declare v_found int;
begin
  if p_statement is null then return null; end if;
  perform set_config('request.jwt.claims', p_claims::text, true);
  execute p_before;
  perform set_config('role', p_claims ->> 'role', true);
  execute p_statement;
  get diagnostics v_found = row_count;
  raise exception using errcode = 'UNDO0';
exception
  when sqlstate 'UNDO0' then return v_found;
  when insufficient_privilege then return null;
  -- Row rules are asked before a table's other rules, so it got past them.
  when others then return 1;
end $$;

create function probe.rights(p_claims jsonb) returns table (name text, can text[]) language plpgsql as $$
declare
  v probe.tables;
  v_table regclass;
  v_role constant text := p_claims ->> 'role';
  v_change text;
  v_add text;
begin
  for v in select * from probe.tables t order by t.name loop
    v_table := format('public.%I', v.name);
    select format('update %s set %I = null where %s', v_table, attname, v.fits) into v_change from pg_attribute
    where attrelid = v_table and attnum > 0 and not attisdropped and attgenerated = '' and attname <> all (v.columns)
      and has_column_privilege(v_role, v_table, attnum, 'update') limit 1;
    select 'insert into ' || v_table || ' (' || string_agg(quote_ident(c), ', ') || ') values (' || string_agg(x, ', ') || ')'
    into v_add from unnest(v.columns, v.values) u (c, x) where has_column_privilege(v_role, v_table, c, 'insert');
    name := v.name;
    can := array_remove(array[
      case when probe.attempt(p_claims, '', format('select from %s where %s', v_table, v.fits)) > 0 then 'read' end,
      case when probe.attempt(p_claims, format('delete from %s where %s', v_table, v.fits), v_add) > 0 then 'add to' end,
      case when probe.attempt(p_claims, '', v_change) > 0 then 'change' end,
      case when probe.attempt(p_claims, '', format('delete from %s where %s', v_table, v.fits)) > 0 then 'remove from' end
    ], null);
    return next;
  end loop;
end $$;

-- Deletes the row of each table and has another workspace, company or person take its id, then those whose it was. Answers
-- with the tables that let the first, or refuse the second.
create function probe.taken() returns table (name text, how text) language plpgsql as $$
declare
  v record;
  v_places text[];
  v_id uuid;
  v_again text;
begin
  for v in
    select t.*, format('public.%I', t.name)::regclass as place, split_part(encode(g.tgargs, 'escape'), '\000', 2) as whose
    from probe.tables t left join pg_trigger g on g.tgname = 'former_id_refused' and g.tgrelid = format('public.%I', t.name)::regclass
    -- The backend alone writes some, and gives them ids of its own.
    where g.oid is not null or exists (
      select from pg_attribute a where a.attrelid = format('public.%I', t.name)::regclass and a.attname = 'id' and a.atttypid = 'uuid'::regtype
        and has_column_privilege('authenticated', a.attrelid, a.attnum, 'insert'))
    order by t.name
  loop
    v_places := array(select c from unnest(v.columns) c where c <> 'id' and strpos(v.whose, c) > 0);
    v_again := format('insert into %s (%s) values (%%s)', v.place, (select string_agg(quote_ident(c), ', ') from unnest(v.columns) c));
    foreach how in array '{lets others take an id,refuses its own id}'::text[] loop
      -- Some never come back.
      continue when how like 'refuses%' and v_places = '{}';
      begin
        execute format('alter table %1$s enable always trigger former_id_noted, enable always trigger former_id_refused', v.place);
        execute format('delete from %s where %s returning id', v.place, v.fits) into v_id;
        execute format(v_again, (
          select string_agg(case when c = 'id' then quote_literal(v_id) when how like 'lets%' and c = any (v_places) then 'gen_random_uuid()' else x end, ', ')
          from unnest(v.columns, v.values) u (c, x)));
        raise exception using errcode = 'UNDO0';
      exception
        when sqlstate 'UNDO0' then continue when how like 'refuses%';
        when insufficient_privilege then continue when how like 'lets%';
        when undefined_object then null;
      end;
      name := v.name;
      return next;
    end loop;
  end loop;
end $$;

-- Tries to write someone else's name, and a long gone day, wherever a table says who did something and
-- when. Answers with the columns that took it.
create function probe.forged(p_claims jsonb, p_name uuid) returns table (name text, columns text[]) language plpgsql as $$
declare
  v record;
  v_row jsonb;
  v_statement text;
begin
  for v in
    select t.*, f.names, f.lies from probe.tables t cross join lateral (
      select array_agg(a.attname::text) as names,
        array_agg(case when a.attname like '%\_by' then quote_literal(p_name) else '''2001-01-01Z''' end) as lies
      from pg_attribute a
      where a.attrelid = format('public.%I', t.name)::regclass and a.attnum > 0 and not a.attisdropped and (
        a.attname ~ '^(created|invited|requested|performed|uploaded|decided|approved|signed|accepted)_at$'
          and a.atttypid = 'timestamptz'::regtype
        or a.attname like '%\_by' and (a.attname = 'created_by' or exists (
          select from probe.authors p where p.name = t.name and p.column = a.attname)))
    ) f where f.names is not null order by t.name
  loop
    columns := '{}';
    for v_statement in
      select format('insert into public.%I (%s) values (%s)', v.name, string_agg(quote_ident(c), ', '), string_agg(x, ', '))
      from (select c, x from unnest(v.columns, v.values) u (c, x) where c <> all (v.names)
        union all select c, x from unnest(v.names, v.lies) u (c, x)) u
      where has_column_privilege('authenticated', format('public.%I', v.name), c, 'insert')
      union all
      select format('update public.%I set %s where %s', v.name, string_agg(format('%I = %s', c, x), ', '), v.fits)
      from unnest(v.names, v.lies) u (c, x) where has_column_privilege('authenticated', format('public.%I', v.name), c, 'update')
    loop
      continue when v_statement is null;
      begin
        perform set_config('request.jwt.claims', p_claims::text, true);
        if v_statement like 'insert%' then execute format('delete from public.%I where %s', v.name, v.fits); end if;
        perform set_config('role', 'authenticated', true);
        execute v_statement;
        perform set_config('role', 'none', true);
        execute format('select to_jsonb(t) from public.%I t where %s', v.name, v.fits) into v_row;
        raise exception using errcode = 'UNDO0';
      exception when others then
        if sqlstate = 'UNDO0' then
          columns := columns || array(select c from unnest(v.names) c
            where v_row ->> c = p_name::text or v_row ->> c like '2001-01-01%');
        end if;
      end;
    end loop;
    if columns <> '{}' then
      name := v.name;
      columns := array(select distinct c from unnest(columns) c order by c);
      return next;
    end if;
  end loop;
end $$;

-- The columns that name a user, while the links are still there to tell.
create table probe.authors as
select c.relname::text as name, a.attname::text as column
from pg_constraint k join pg_class c on c.oid = k.conrelid
join pg_attribute a on a.attrelid = c.oid and array[a.attnum] = k.conkey
where k.contype = 'f' and k.confrelid = 'auth.users'::regclass;
