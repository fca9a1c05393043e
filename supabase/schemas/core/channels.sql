create or replace function app.topic_record(p_prefix text) returns uuid language sql stable set search_path = '' as $$
  select substring(realtime.topic() from
    '^' || p_prefix || '([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})$')::uuid
$$;

-- Opens the private channels of a table's records, each named by a prefix and the record's id, to whoever
-- may read that record: the table's own rules find its workspace. One line for each app that shows who is here.
create or replace function app.open_channels(p_prefix text, p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create policy %I on realtime.messages for select to authenticated
    using (exists (select from %s where id = (select app.topic_record(%L))))', p_prefix || ' heard', p_table, p_prefix);
  execute format('create policy %I on realtime.messages for insert to authenticated
    with check (exists (select from %s where id = (select app.topic_record(%L))))', p_prefix || ' spoken', p_table, p_prefix);
end $$;
