-- Makes a webhook and gives the secret that its messages are signed with, this once.
create or replace function public.patternly_make_webhook(p_workspace_id uuid, p_name text, p_url text, p_events text[]) returns text
language plpgsql security definer set search_path = '' as $$
declare v_secret constant text := 'whsec_' || replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '');
begin
  if not p_workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only an admin can make webhooks.' using errcode = '42501';
  end if;
  insert into public.patternly_webhooks (workspace_id, name, url, events, secret, created_by)
  values (p_workspace_id, trim(p_name), trim(p_url), p_events, v_secret, auth.uid());
  return v_secret;
end $$;
select app.offer('public.patternly_make_webhook(uuid,text,text,text[])', 'authenticated');
