-- A feed tells of the last months again, and in other words than the bank's files. What those have brought in is complete
-- up to their last day, so a feed goes on from there.
create or replace function public.ledgra_store_feed_lines(p_connection_id uuid, p_lines jsonb, p_status text, p_error text default null) returns integer
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_bank_feed_connections;
  v_lines jsonb;
  v_added int := 0;
begin
  select * into v from public.ledgra_bank_feed_connections where id = p_connection_id for update;
  if v.id is null then return 0; end if;
  perform app.lock_books(v.company_id);
  select jsonb_agg(line order by n) into v_lines from jsonb_array_elements(p_lines) with ordinality l (line, n)
  where (line ->> 'date')::date >= coalesce((
    select max(l.date) from public.ledgra_bank_statements s join public.ledgra_bank_statement_lines l on l.statement_id = s.id
    where s.bank_account_id = v.bank_account_id), '-infinity');
  if v_lines is not null then v_added := jsonb_array_length(app.add_bank_lines(v.bank_account_id, v_lines, true) -> 'added'); end if;
  update public.ledgra_bank_feed_connections set status = p_status, last_error = p_error,
    last_synced_at = case when p_error is null and p_status = 'connected' then now() else last_synced_at end
  where id = v.id;
  return v_added;
end $$;
select app.offer('public.ledgra_store_feed_lines(uuid,jsonb,text,text)', 'service_role');
