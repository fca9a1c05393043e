-- Completes the rows that probe.fill has made: each text says where it stands.
create function probe.complete() returns void language plpgsql as $$
declare v record;
begin
  for v in
    select c.oid::regclass as t, string_agg(format('%I = %L', attname, case atttypid
      when 'text'::regtype then 'of ' || relname when 'date'::regtype then 'today' else '1' end), ', ') as given
    from pg_class c join pg_attribute a on a.attrelid = c.oid and attnum > 0 and atttypid in ('text'::regtype, 'date'::regtype, 'numeric'::regtype)
      and not atthasdef and not attisdropped and attname !~ '(email|table|currency|url)$'
    where relnamespace = 'public'::regnamespace and relkind = 'r'
      and not exists (select from pg_index i where i.indrelid = c.oid and i.indisunique and a.attnum = any (i.indkey))
    group by c.oid
  loop execute format('update %s set %s', v.t, v.given); end loop;
end $$;

create function probe.rows_written() returns bigint language sql as $$
  select sum(pg_stat_get_xact_tuples_inserted(oid) + pg_stat_get_xact_tuples_updated(oid) + pg_stat_get_xact_tuples_deleted(oid))::bigint
  from pg_class where relkind = 'r' and relnamespace = any ('{public,app,auth}'::regnamespace[])
$$;

-- Calls a function as someone, undoes it, and tells of which tables it told, and whether it changed anything.
create function probe.call(p_claims jsonb, p_call text) returns text[] language plpgsql as $$
declare
  v_before constant bigint := probe.rows_written();
  v_said text;
begin
  begin
    perform set_config('request.jwt.claims', p_claims::text, true);
    perform set_config('role', p_claims ->> 'role', true);
    execute format('select string_agg(t::text, '' '') from (select * from %s limit 50) t', p_call) into v_said;
    raise exception using errcode = 'UNDO0';
  exception
    when sqlstate 'UNDO0' then null;
    when others then return '{}';
  end;
  return array(select distinct 'tells ' || m[1] from regexp_matches(v_said, 'of [a-z]+_\w+', 'g') m)
    || case when probe.rows_written() > v_before then '{writes}'::text[] else '{}' end;
end $$;
