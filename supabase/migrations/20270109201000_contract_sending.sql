-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.contract_lacks_approval(p_contract_id uuid) returns text language sql stable set search_path = '' as $$
  select app.pactora_missing_approval(c) from public.pactora_contracts c where id = p_contract_id
$$;

select app.offer('public.contract_lacks_approval(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
