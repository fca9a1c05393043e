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

-- Whoever is held back in a company must not read its agreements through the workspace either.
create or replace function app.my_reduced_workspaces() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct workspace_id), '{}') from public.sharewick_companies
  where id = any ((select app.my_member_companies())::uuid[])
    and id <> all ((select app.my_companies('people', true))::uuid[])
    and not (id = any ((select app.my_closed_companies())::uuid[])
      and workspace_id = any ((select app.my_workspaces('editor'))::uuid[]))
$$;

-- For tables of a workspace that tell of pay or agreements: whoever one of its companies holds back
-- finds nothing here either.
create or replace function app.hide_from_held_back(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create policy not_held_back on %s as restrictive to authenticated
    using (workspace_id <> all ((select app.my_reduced_workspaces())::uuid[]))', p_table);
end $$;

-- ---------------------------------------------------------------- what the core asks

create or replace function app.sharewick_held_back(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(app.my_reduced_workspaces())
$$;

create or replace function app.sharewick_without_guests(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(app.my_partly_closed_workspaces())
$$;

create or replace function app.sharewick_under_admins(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(app.my_narrow_workspaces())
$$;

-- The companies that a guest was let into, and the one whose options they have from their time there.
create or replace function app.sharewick_opens_to_guest(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(exists (
    select from public.sharewick_companies
    where workspace_id = (p_about ->> 'workspace_id')::uuid and id = any (app.my_guest_companies() || app.my_former_companies())))
$$;

create or replace function app.sharewick_invited_to(p_invitation jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(coalesce(
    (select name from public.sharewick_companies
      where id = (p_invitation ->> 'company_id')::uuid and workspace_id = (p_invitation ->> 'workspace_id')::uuid),
    (select min(c.name) from public.sharewick_investor_invitations s join public.sharewick_companies c on c.id = s.company_id
      where p_invitation ->> 'role' = 'guest' and c.workspace_id = (p_invitation ->> 'workspace_id')::uuid and s.email = p_invitation ->> 'email')))
$$;

create or replace function app.sharewick_named_things(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_agg(jsonb_build_object('id', c.id, 'name', c.name, 'created_at', c.created_at))
  from public.sharewick_companies c left join public.sharewick_settings s on s.company_id = c.id
  where c.workspace_id = (p_about ->> 'workspace_id')::uuid and not coalesce(s.settings ? 'demo', false)
$$;
