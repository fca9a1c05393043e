create or replace function app.org_letter(p_invitation public.organization_invitations) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'id', p_invitation.id, 'email', p_invitation.email, 'role', p_invitation.role,
    'organization', o.name,
    'inviter', (select coalesce(nullif(trim(display_name), ''), email) from public.profiles where user_id = auth.uid()),
    -- The way into the workspace, for someone who isn't there yet. Whoever holds it can come in as them, with the role
    -- that they were given there, so it is for the workspace's admins alone to hand over.
    'token', (select token from public.workspace_invitations
      where workspace_id = o.workspace_id and email = p_invitation.email and accepted_at is null and expires_at > now()
        and workspace_id = any (app.my_workspaces('admin'))))
  from public.organizations o where o.id = p_invitation.organization_id
$$;

-- Only members of a workspace can belong to its organisations, so whoever is new is invited to both, by someone who may.
create or replace function app.open_workspace_to(p_workspace_id uuid, p_email text) returns void
language plpgsql security definer set search_path = '' as $$
declare v_user_id constant uuid := (select id from auth.users where lower(email) = p_email);
begin
  if exists (
    select from public.workspace_members where workspace_id = p_workspace_id and user_id = v_user_id and role <> 'guest'
  ) or exists (
    select from public.workspace_invitations
    where workspace_id = p_workspace_id and email = p_email and accepted_at is null and expires_at > now() and role <> 'guest'
  ) then return; end if;
  if not p_workspace_id = any (app.my_workspaces('admin')) then
    raise exception '% isn''t in this workspace yet. One of its admins can invite them there first.', p_email using errcode = 'PT422';
  end if;
  if exists (select from public.workspace_members where workspace_id = p_workspace_id and user_id = v_user_id) then
    raise exception '% is only a guest of this workspace. Give them a role in it first.', p_email using errcode = 'PT422';
  end if;
  perform public.invite_to_workspace(p_workspace_id, p_email, 'viewer', 'suitery');
end $$;

-- Invites an address.
create or replace function public.invite_to_organization(p_organization_id uuid, p_email text, p_role text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := lower(trim(p_email));
  v_user_id constant uuid := (select id from auth.users where lower(email) = v_email);
  v_workspace_id constant uuid := (select workspace_id from public.organizations where id = p_organization_id);
  v_invitation public.organization_invitations;
begin
  perform app.require_org_admin(p_organization_id);
  if exists (select from public.organization_roles where organization_id = p_organization_id and user_id = v_user_id) then
    return jsonb_build_object('alreadyMember', true);
  end if;
  if exists (
    select from public.organization_invitations
    where organization_id = p_organization_id and email = v_email and status = 'pending' and expires_at > now()
  ) then return jsonb_build_object('pendingInvitation', true); end if;
  perform app.open_workspace_to(v_workspace_id, v_email);
  insert into public.organization_invitations (organization_id, email, role, invited_by) values (p_organization_id, v_email, p_role, auth.uid())
  on conflict (organization_id, email) where status = 'pending' do update
    set role = excluded.role, invited_by = excluded.invited_by, expires_at = excluded.expires_at, created_at = now()
  returning * into v_invitation;
  return app.org_letter(v_invitation);
end $$;
select app.offer('public.invite_to_organization(uuid,text,text)', 'authenticated');

create or replace function public.renew_organization_invitation(p_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_invitation public.organization_invitations;
begin
  update public.organization_invitations set expires_at = now() + interval '7 days'
  where id = p_id and status = 'pending' and organization_id = any (app.my_organizations('org_admin'))
  returning * into v_invitation;
  if not found then raise exception 'Invitation not found' using errcode = 'PT404'; end if;
  update public.workspace_invitations w set expires_at = now() + interval '7 days' from public.organizations o
  where o.id = v_invitation.organization_id and w.workspace_id = o.workspace_id and w.email = v_invitation.email
    and w.accepted_at is null and o.workspace_id = any (app.my_workspaces('admin'));
  -- Their way into the workspace may have been withdrawn meanwhile, and without it the letter would lead nowhere.
  perform app.open_workspace_to(
    (select workspace_id from public.organizations where id = v_invitation.organization_id), v_invitation.email);
  return app.org_letter(v_invitation);
end $$;
select app.offer('public.renew_organization_invitation(uuid)', 'authenticated');

-- What waits for the caller in a workspace.
create or replace function public.my_organization_invitations(p_workspace_id uuid)
returns table (id uuid, organization text, icon text, role text, inviter text, expires_at timestamptz)
language sql stable security definer set search_path = '' as $$
  select i.id, o.name, o.icon, i.role, app.person_label(i.invited_by), i.expires_at
  from public.organization_invitations i join public.organizations o on o.id = i.organization_id
  where o.workspace_id = p_workspace_id and p_workspace_id = any (app.my_workspaces())
    and i.status = 'pending' and i.expires_at > now()
    and i.email = (select lower(email) from auth.users where id = auth.uid())
  order by i.created_at
$$;
select app.offer('public.my_organization_invitations(uuid)', 'authenticated');

create or replace function public.answer_organization_invitation(p_id uuid, p_accept boolean) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_invitation public.organization_invitations;
  v_workspace_id uuid;
begin
  select i.* into v_invitation from public.organization_invitations i
  where i.id = p_id and i.status = 'pending' and i.expires_at > now()
    and i.email = (select lower(email) from auth.users where id = auth.uid()) for update;
  if not found then raise exception 'This invitation was used, withdrawn, or has expired.' using errcode = 'PT404'; end if;
  select workspace_id into v_workspace_id from public.organizations where id = v_invitation.organization_id;
  if not v_workspace_id = any (app.my_workspaces()) then
    raise exception 'Join the workspace first.' using errcode = '42501';
  end if;
  update public.organization_invitations set status = case when p_accept then 'accepted' else 'declined' end where id = p_id;
  if p_accept then
    insert into public.organization_roles (organization_id, workspace_id, user_id, role)
    values (v_invitation.organization_id, v_workspace_id, auth.uid(), v_invitation.role) on conflict do nothing;
  end if;
end $$;
select app.offer('public.answer_organization_invitation(uuid,boolean)', 'authenticated');

-- Whoever is taken out of an organisation or its workspace, or loses a role there, can't come back to it by an
-- invitation: neither by one of their own nor by one that they sent to a friend or another address of theirs.
create or replace function app.end_organization_invitations() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  -- None where it was the workspace: then all of its organisations count.
  v_organization_id constant uuid := to_jsonb(old) ->> 'organization_id';
  v_email constant text := (select lower(email) from auth.users where id = old.user_id);
begin
  if old.user_id = auth.uid() then return null; end if;
  delete from public.organization_invitations i using public.organizations o
  where o.id = i.organization_id and o.workspace_id = old.workspace_id and o.id = coalesce(v_organization_id, o.id)
    and i.status = 'pending' and (
      tg_op = 'DELETE' and i.email = v_email
      or i.invited_by = old.user_id and (tg_op = 'DELETE' or i.role <> 'member')
        -- Who looks after the one or the other may still invite.
        and not exists (select from public.organization_roles
          where organization_id = o.id and user_id = old.user_id and role = 'org_admin')
        and not exists (select from public.workspace_members
          where workspace_id = o.workspace_id and user_id = old.user_id and app.role_rank(role) >= app.role_rank('admin')));
  return null;
end $$;
