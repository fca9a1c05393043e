-- A new company gets the settings of its region and its modules in the same moment, or is not made.
-- Without a workspace it gets one of its own, for people who may only look at where they are.
create function public.sharewick_create_company(
  p_name text, p_jurisdiction text, p_settings jsonb, p_workspace_id uuid default null
) returns public.sharewick_companies language plpgsql set search_path = '' as $$
declare v_company public.sharewick_companies;
begin
  if p_workspace_id is null then
    insert into public.workspaces (name) values (p_name) returning id into p_workspace_id;
  end if;
  insert into public.sharewick_companies (workspace_id, name, jurisdiction)
  values (p_workspace_id, p_name, nullif(trim(p_jurisdiction), ''))
  returning * into v_company;
  perform public.sharewick_merge_settings(v_company.id, p_settings);
  return v_company;
end $$;
select app.offer('public.sharewick_create_company(text, text, jsonb, uuid)', 'authenticated');
