-- A new company gets the settings of its region and its modules in the same moment, or is not made.
create function public.sharewick_create_company(
  p_workspace_id uuid, p_name text, p_jurisdiction text, p_settings jsonb
) returns public.sharewick_companies language plpgsql set search_path = '' as $$
declare v_company public.sharewick_companies;
begin
  insert into public.sharewick_companies (workspace_id, name, jurisdiction)
  values (p_workspace_id, p_name, nullif(trim(p_jurisdiction), ''))
  returning * into v_company;
  perform public.sharewick_merge_settings(v_company.id, p_settings);
  return v_company;
end $$;
select app.offer('public.sharewick_create_company(uuid, text, text, jsonb)', 'authenticated');
