-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.guard_reversal() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if not new.company_id = any (app.my_managed_companies()) and exists (
    select from public.sharewick_transactions where id = new.reversed_transaction_id and updated_at < now()
  ) then
    raise exception 'Reverse this entry in the ledger, so that its shares go back too.' using errcode = '42501';
  end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger guard_reversal before insert on public.sharewick_transactions for each row
  when (new.reversed_transaction_id is not null and current_user = 'authenticated')
  execute function app.guard_reversal();

-- As for grants: what became shares can't be exercised once more.
create trigger keep_exercised before update of shares_exercised on public.sharewick_warrants for each row
  when (current_user = 'authenticated' and new.shares_exercised < old.shares_exercised)
  execute function app.keep_source_of_shares('holder_name');
