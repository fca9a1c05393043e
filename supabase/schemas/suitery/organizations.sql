create or replace function app.org_rank(p_role text) returns int language sql immutable set search_path = '' as $$
  select case p_role when 'org_admin' then 3 when 'team_lead' then 2 else 1 end
$$;

-- The caller's organisations from a role upwards. Whoever looks after the workspace may do there what an
-- organisation's own admin may, so that none is left without one.
create or replace function app.my_organizations(p_least text default 'member') returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from (
    select organization_id as id from public.organization_roles
    where user_id = auth.uid() and app.org_rank(role) >= app.org_rank(p_least)
      -- Whoever is only a guest of the workspace by now has no place in it.
      and workspace_id = any (app.my_workspaces())
    union
    select id from public.organizations where workspace_id = any (app.my_workspaces('admin'))
  ) o
$$;

-- The teams that the caller looks after: all of an admin's organisation, and a lead's own.
create or replace function app.my_led_teams() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(t.id), '{}') from public.organization_teams t
  where t.organization_id = any ((select app.my_organizations('org_admin'))::uuid[])
    or t.organization_id = any ((select app.my_organizations('team_lead'))::uuid[])
      and exists (select from public.team_members where team_id = t.id and user_id = auth.uid())
$$;

create or replace function app.require_org_admin(p_organization_id uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if not p_organization_id = any (app.my_organizations('org_admin')) then
    raise exception 'Only admins of this organization can do that.' using errcode = '42501';
  end if;
end $$;

-- The organisations of a workspace, also for those who are in none of them yet, and who can invite them.
create or replace function public.organizations_here(p_workspace_id uuid) returns table (name text, inviters text[])
language sql stable security definer set search_path = '' as $$
  select o.name, array(
    select app.person_label(user_id) from public.organization_roles
    where organization_id = o.id and role = 'org_admin' order by created_at, id limit 3)
  from public.organizations o where o.workspace_id = p_workspace_id and p_workspace_id = any (app.my_workspaces()) order by o.created_at, o.id limit 10
$$;
select app.offer('public.organizations_here(uuid)', 'authenticated');

-- Sets up an organisation with its first admin and the templates for its goals.
create or replace function public.create_organization(
  p_workspace_id uuid, p_name text, p_description text default null, p_icon text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  if not p_workspace_id = any (app.my_workspaces('editor')) then
    raise exception 'Only editors of this workspace can set up an organization.' using errcode = '42501';
  end if;
  insert into public.organizations (workspace_id, name, description, icon, created_by)
  values (p_workspace_id, trim(p_name), nullif(trim(p_description), ''), nullif(trim(p_icon), ''), auth.uid()) returning id into v_id;
  insert into public.organization_roles (organization_id, workspace_id, user_id, role)
  values (v_id, p_workspace_id, auth.uid(), 'org_admin');
  perform app.seed_goal_templates(v_id);
  return v_id;
end $$;
select app.offer('public.create_organization(uuid,text,text,text)', 'authenticated');

-- Gives members a role. Only one who is changed alone hears of it by mail.
create or replace function public.set_organization_roles(p_organization_id uuid, p_user_ids uuid[], p_role text) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  perform app.require_org_admin(p_organization_id);
  perform set_config('app.is_quiet', case when cardinality(p_user_ids) > 1 then 'on' else '' end, true);
  update public.organization_roles set role = p_role where organization_id = p_organization_id and user_id = any (p_user_ids);
  get diagnostics v_count = row_count;
  perform set_config('app.is_quiet', '', true);
  if v_count < cardinality(p_user_ids) then
    raise exception 'Someone here has left the organization meanwhile. Nothing was changed.' using errcode = 'PT409';
  end if;
  return v_count;
end $$;
select app.offer('public.set_organization_roles(uuid,uuid[],text)', 'authenticated');

-- Takes a change of roles back: each gets the role they had, unless somebody has given them another one meanwhile.
create or replace function public.return_organization_roles(p_organization_id uuid, p_given text, p_former jsonb) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_org_admin(p_organization_id);
  perform set_config('app.is_quiet', 'on', true);
  update public.organization_roles r set role = former.value from jsonb_each_text(p_former) former
  where r.organization_id = p_organization_id and r.user_id = app.as_id(former.key) and r.role = p_given;
  perform set_config('app.is_quiet', '', true);
end $$;
select app.offer('public.return_organization_roles(uuid,text,jsonb)', 'authenticated');

-- Admins remove members, and everyone may leave.
create or replace function public.remove_organization_members(p_organization_id uuid, p_user_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if p_user_ids <> array[auth.uid()] then perform app.require_org_admin(p_organization_id); end if;
  delete from public.organization_roles where organization_id = p_organization_id and user_id = any (p_user_ids);
end $$;
select app.offer('public.remove_organization_members(uuid,uuid[])', 'authenticated');

create or replace function app.keep_org_admin() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if old.role <> 'org_admin' or (tg_op = 'UPDATE' and new.role = 'org_admin') then return coalesce(new, old); end if;
  -- Whoever leaves the workspace leaves its organisations, and one that is deleted takes its members along.
  if tg_op = 'DELETE' and (
    not exists (select from public.organizations where id = old.organization_id)
    or not exists (select from public.workspace_members where workspace_id = old.workspace_id and user_id = old.user_id)
  ) then return old; end if;
  -- Two admins who remove each other at the same moment go one after the other.
  perform from public.organizations where id = old.organization_id for update;
  if not exists (
    select from public.organization_roles where organization_id = old.organization_id and role = 'org_admin' and id <> old.id
  ) then
    raise exception 'An organization needs at least one admin.' using errcode = '23514';
  end if;
  return coalesce(new, old);
end $$;

-- Members read an organisation's tables; who writes in them says the matrix of permissions.
create or replace function app.protect_organization(p_table regclass, p_read text default 'member') returns void
language plpgsql set search_path = '' as $$
begin
  perform app.lock_table(p_table);
  execute format('create policy read on %s for select to authenticated
    using (organization_id = any ((select app.my_organizations(%L))::uuid[]))', p_table, p_read);
end $$;
create or replace function app.let_admins_write(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create policy add on %s for insert to authenticated
    with check (organization_id = any ((select app.my_organizations(''org_admin''))::uuid[]))', p_table);
  execute format('create policy change on %s for update to authenticated
    using (organization_id = any ((select app.my_organizations(''org_admin''))::uuid[]))', p_table);
  execute format('create policy remove on %s for delete to authenticated
    using (organization_id = any ((select app.my_organizations(''org_admin''))::uuid[]))', p_table);
end $$;
