-- Companies that the caller has no part in, though they work in the workspace: they were given no level there.
-- That closes the company, and takes nothing from what they do elsewhere. It is not so for someone who was
-- given a part of a company: they are held back all over its workspace.
create or replace function app.my_closed_companies() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}')
  from public.workspace_members m
  join public.sharewick_companies c on c.workspace_id = m.workspace_id
  join public.sharewick_settings s on s.company_id = c.id
  where m.user_id = auth.uid() and m.role in ('viewer', 'editor')
    and app.access_level(s.settings -> 'access', (select app.my_email())) = 'none'
$$;

-- Workspaces in which the caller sees only a part of some company, as an investor or employee does.
create or replace function app.my_partly_seen_workspaces() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct workspace_id), '{}') from public.sharewick_companies
  where id = any ((select app.my_member_companies())::uuid[])
    and id <> all ((select app.my_companies('records') || app.my_closed_companies())::uuid[])
$$;

-- The workspaces in which a company keeps some of its records from the caller.
create or replace function app.my_partly_closed_workspaces() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct workspace_id), '{}') from public.sharewick_companies
  where workspace_id = any ((select app.my_workspaces())::uuid[])
    and id <> all ((select app.my_companies('records') || app.my_closed_companies())::uuid[])
$$;

-- Workspaces whose every company holds the caller to the lowest level. There they know those who run it.
create or replace function app.my_narrow_workspaces() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct workspace_id), '{}') from public.sharewick_companies
  where workspace_id = any ((select app.my_workspaces())::uuid[]) and id <> all ((select app.my_closed_companies())::uuid[])
    and workspace_id not in (
    select workspace_id from public.sharewick_companies where id = any ((select app.my_companies('ownership'))::uuid[]))
$$;
