-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.keep_source_of_shares() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- A company that is being deleted takes its records along.
  if exists (select from public.sharewick_companies where id = old.company_id) and exists (
    select from public.sharewick_transactions t
    where t.company_id = old.company_id and old.id in (t.instrument_id, t.round_id) and t.reversed_transaction_id is null
      and t.shares > (select coalesce(sum(shares), 0) from public.sharewick_transactions where reversed_transaction_id = t.id)
  ) then
    raise exception 'The ledger has shares that came from this (%). Take them back first.', to_jsonb(old) ->> tg_argv[0]
      using errcode = '23503';
  end if;
  return coalesce(new, old);
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger keep_source before delete on public.sharewick_safes for each row
  execute function app.keep_source_of_shares('investor_name');
create trigger keep_source before delete on public.sharewick_option_grants for each row
  execute function app.keep_source_of_shares('recipient_name');
create trigger keep_source before delete on public.sharewick_warrants for each row
  execute function app.keep_source_of_shares('holder_name');
create trigger keep_source before delete on public.sharewick_funding_rounds for each row
  execute function app.keep_source_of_shares('name');

-- The ledger's own changes are written by the server.
create trigger keep_conversion before update of status, converted_round_id, converted_shares on public.sharewick_safes for each row
  when (current_user = 'authenticated' and (old.status, old.converted_round_id, old.converted_shares)
    is distinct from (new.status, new.converted_round_id, new.converted_shares))
  execute function app.keep_source_of_shares('investor_name');
create trigger keep_closed before update of status on public.sharewick_funding_rounds for each row
  when (current_user = 'authenticated' and old.status = 'closed' and new.status <> 'closed')
  execute function app.keep_source_of_shares('name');
