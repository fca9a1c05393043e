-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.sharewick_rename_person(
  p_company_id uuid, p_name text, p_holder_ids uuid[], p_grant_ids uuid[], p_safe_ids uuid[], p_warrant_ids uuid[]
) returns void language plpgsql set search_path = '' as $$
begin
  update public.sharewick_shareholders set name = p_name where company_id = p_company_id and id = any (p_holder_ids);
  update public.sharewick_option_grants set recipient_name = p_name where company_id = p_company_id and id = any (p_grant_ids);
  update public.sharewick_safes set investor_name = p_name where company_id = p_company_id and id = any (p_safe_ids);
  update public.sharewick_warrants set holder_name = p_name where company_id = p_company_id and id = any (p_warrant_ids);
end $$;

select app.offer('public.sharewick_rename_person(uuid,text,uuid[],uuid[],uuid[],uuid[])', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
