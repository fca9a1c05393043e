-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.sharewick_rename_person(
  p_company_id uuid, p_name text, p_former_email text, p_email text,
  p_holder_ids uuid[], p_grant_ids uuid[], p_safe_ids uuid[], p_warrant_ids uuid[]
) returns void language plpgsql set search_path = '' as $$
declare v_former constant text := nullif(lower(trim(p_former_email)), '');
begin
  update public.sharewick_shareholders
  set name = p_name, email = case when lower(trim(email)) = v_former then p_email else email end
  where company_id = p_company_id and id = any (p_holder_ids);
  update public.sharewick_option_grants
  set recipient_name = p_name, recipient_email = case when lower(trim(recipient_email)) = v_former then p_email else recipient_email end
  where company_id = p_company_id and id = any (p_grant_ids);
  update public.sharewick_safes
  set investor_name = p_name, investor_email = case when lower(trim(investor_email)) = v_former then p_email else investor_email end
  where company_id = p_company_id and id = any (p_safe_ids);
  update public.sharewick_warrants
  set holder_name = p_name, holder_email = case when lower(trim(holder_email)) = v_former then p_email else holder_email end
  where company_id = p_company_id and id = any (p_warrant_ids);
end $$;

select app.offer('public.sharewick_rename_person(uuid,text,text,text,uuid[],uuid[],uuid[],uuid[])', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
