create schema if not exists realtime;
grant usage on schema realtime to anon, authenticated, service_role;

-- The row rules of this table say who may hear (select) and speak (insert) in the private channel
-- that realtime.topic() names, as in a hosted project. Its two rows are there to be asked about;
-- no message is ever stored.
create table if not exists realtime.messages (
  topic text not null,
  extension text not null
);
insert into realtime.messages select '', feature from unnest(array['broadcast', 'presence']) feature
  where not exists (select from realtime.messages);
alter table realtime.messages enable row level security;
grant select, insert on realtime.messages to anon, authenticated, service_role;

create or replace function realtime.topic() returns text language sql stable as $$
  select nullif(current_setting('realtime.topic', true), '')
$$;

-- Tells the host which rows a statement changed, as long as it listens for this table. A message
-- holds 8,000 bytes at most, so it names the row by its key. A removed row can't be looked up any
-- more, nor can who was allowed to read it. Its ids go along, for filters such as "of this company";
-- with any other value, a stranger's filter could find out what the row held.
create or replace function realtime.report_changes() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_channel text := 'changes_' || tg_relid;
  v_row jsonb;
  v_key jsonb;
begin
  if v_channel not in (select pg_listening_channels()) then return null; end if;
  for v_row in select to_jsonb(r) from changed_rows r loop
    select jsonb_object_agg(k, v_row -> k) into v_key from unnest(tg_argv) k;
    if tg_op = 'DELETE' then
      select coalesce(jsonb_object_agg(key, value), '{}') into v_row from jsonb_each(v_row)
      where value::text ~ '^"[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}"$';
      v_key := v_row || v_key;
    end if;
    perform pg_notify(v_channel, jsonb_build_object('type', tg_op, 'at', now(), 'row', v_key)::text);
  end loop;
  return null;
end $$;

-- Called by the host when it begins to listen for a table.
create or replace function realtime.follow(p_table regclass) returns void language plpgsql set search_path = '' as $$
declare
  v_key text;
  v record;
begin
  select string_agg(quote_literal(a.attname), ', ' order by a.attname) into v_key
  from pg_index i join pg_attribute a on a.attrelid = i.indrelid and a.attnum = any (i.indkey)
  where i.indrelid = p_table and i.indisprimary;
  -- Once made they stay: otherwise each list that somebody opens would have all statements about its table planned anew.
  if exists (
    select from pg_trigger t where t.tgrelid = p_table and t.tgname = 'report_delete' and t.tgargs = (
      select string_agg(a.attname || '\000', '' order by a.attname)::bytea from pg_index i
      join pg_attribute a on a.attrelid = i.indrelid and a.attnum = any (i.indkey)
      where i.indrelid = p_table and i.indisprimary))
  then return; end if;
  for v in select * from (values ('insert', 'new'), ('update', 'new'), ('delete', 'old')) as t (event, rows) loop
    execute format(
      'create or replace trigger report_%1$s after %1$s on %2$s referencing %3$s table as changed_rows
       for each statement execute function realtime.report_changes(%4$s)',
      v.event, p_table, v.rows, v_key
    );
  end loop;
end $$;
