create or replace function public.set_notion_token(p_workspace_id uuid, p_token text) returns void
language sql set search_path = '' as $$
  insert into public.notion_connections (workspace_id, token) values (p_workspace_id, trim(p_token))
  on conflict (workspace_id) do update set token = trim(p_token)
$$;
select app.offer('public.set_notion_token(uuid,text)', 'authenticated');
