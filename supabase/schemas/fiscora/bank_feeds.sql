-- A feed tells of the last months again, and some of its lines in other words than the statement that was signed.
-- What is sealed is complete, so those stay out, and hold up none of the new ones.
create or replace function public.ledgra_store_feed_lines(p_connection_id uuid, p_lines jsonb, p_status text, p_error text default null) returns integer
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_bank_feed_connections;
  v_lines jsonb;
  v_added uuid[] := '{}';
begin
  select * into v from public.ledgra_bank_feed_connections where id = p_connection_id for update;
  if v.id is null then return 0; end if;
  perform app.lock_books(v.company_id);
  select jsonb_agg(line order by n) into v_lines from jsonb_array_elements(p_lines) with ordinality l (line, n)
  where app.sealed_report(v.bank_account_id, (line ->> 'date')::date) is null;
  if v_lines is not null then v_added := app.add_bank_lines(v.bank_account_id, v_lines, true); end if;
  update public.ledgra_bank_feed_connections set status = p_status, last_error = p_error,
    last_synced_at = case when p_error is null and p_status = 'connected' then now() else last_synced_at end
  where id = v.id;
  return cardinality(v_added);
end $$;
select app.offer('public.ledgra_store_feed_lines(uuid,jsonb,text,text)', 'service_role');
