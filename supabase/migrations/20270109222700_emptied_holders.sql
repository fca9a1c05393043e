-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.sharewick_emptied_holders(p_company_id uuid) returns uuid[]
language sql stable set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.sharewick_shareholders
  where company_id = p_company_id and shares = 0 and archived_at is null and id in (
    select from_shareholder_id from public.sharewick_transactions
    where company_id = p_company_id and reversed_transaction_id is null)
$$;

select app.offer('public.sharewick_emptied_holders(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
