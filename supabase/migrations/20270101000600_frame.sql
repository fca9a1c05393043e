-- Sets a company up with its first settings. Without a workspace it gets one of its own, for people
-- who may only look at where they are.
create function public.sharewick_create_company(
  p_company jsonb, p_settings jsonb, p_workspace_id uuid default null
) returns public.sharewick_companies language plpgsql set search_path = '' as $$
declare
  v_id uuid;
  v_company public.sharewick_companies;
begin
  if p_workspace_id is null then
    insert into public.workspaces (name) values (p_company ->> 'name') returning id into p_workspace_id;
  end if;
  v_id := public.sharewick_add_company(p_workspace_id, p_company, '{}', p_settings);
  select * into v_company from public.sharewick_companies where id = v_id;
  return v_company;
end $$;
select app.offer('public.sharewick_create_company(jsonb, jsonb, uuid)', 'authenticated');
