-- The caller's workspaces from a role upwards. Row rules compare with this set, which the
-- planner works out once per statement when it stands in a sub-select.
create or replace function app.my_workspaces(p_least text default 'viewer') returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(workspace_id), '{}') from public.workspace_members
  where user_id = auth.uid() and app.role_rank(role) >= app.role_rank(p_least)
$$;

create or replace function app.join_own_workspace() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.created_by is not null then
    insert into public.workspace_members (workspace_id, user_id, role) values (new.id, new.created_by, 'owner');
  end if;
  return new;
end $$;

-- Admins manage members, but only an owner makes or unmakes owners, and one always remains.
create or replace function app.guard_owners() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_workspace uuid := coalesce(new.workspace_id, old.workspace_id);
  v_touches_owner boolean := coalesce(old.role = 'owner', false) or coalesce(new.role = 'owner', false);
begin
  if tg_op = 'UPDATE' and (new.workspace_id, new.user_id) is distinct from (old.workspace_id, old.user_id) then
    raise exception 'A membership can''t be moved to someone else.' using errcode = '42501';
  end if;
  if not v_touches_owner then return coalesce(new, old); end if;
  -- A workspace or account that is being deleted takes its memberships along.
  if tg_op = 'DELETE' and (
    not exists (select from public.workspaces where id = v_workspace)
    or not exists (select from auth.users where id = old.user_id)
  ) then return old; end if;
  -- The creator's own first membership comes from the trigger on workspaces.
  if auth.uid() is not null and pg_trigger_depth() < 2 and not v_workspace = any (app.my_workspaces('owner')) then
    raise exception 'Only an owner can change who owns the workspace.' using errcode = '42501';
  end if;
  -- Two owners who leave at the same moment go one after the other.
  perform from public.workspaces where id = v_workspace for update;
  if tg_op <> 'INSERT' and old.role = 'owner' and (tg_op = 'DELETE' or new.role <> 'owner') and not exists (
    select from public.workspace_members
    where workspace_id = v_workspace and role = 'owner' and id <> old.id
  ) then
    raise exception 'A workspace needs at least one owner.' using errcode = '23514';
  end if;
  return coalesce(new, old);
end $$;

-- Invites an address to a workspace, or renews its open invitation, and gives what the mail says. The app that
-- they are invited from, and the company in it, is where they land. Whoever calls this has asked whether the caller may.
create or replace function app.write_invitation(
  p_workspace_id uuid, p_email text, p_role text, p_app text default null, p_company_id uuid default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_email text := lower(trim(p_email));
  v_token text;
begin
  if exists (
    select from public.workspace_members m join auth.users u on u.id = m.user_id
    where m.workspace_id = p_workspace_id and lower(u.email) = v_email
  ) then
    raise exception '% is already a member of this workspace.', v_email using errcode = '23505';
  end if;
  insert into public.workspace_invitations (workspace_id, email, role, app, company_id)
  values (p_workspace_id, v_email, p_role, p_app, p_company_id)
  on conflict (workspace_id, email) where accepted_at is null do update
    set role = excluded.role, invited_by = excluded.invited_by, expires_at = excluded.expires_at,
      app = excluded.app, company_id = excluded.company_id
  returning token into v_token;
  return app.invitation_letter(p_workspace_id, v_token);
end $$;

create or replace function app.require_inviting(p_workspace_id uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if not p_workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only admins of this workspace can invite people.' using errcode = '42501';
  end if;
end $$;

create or replace function public.invite_to_workspace(
  p_workspace_id uuid, p_email text, p_role text, p_app text default null, p_company_id uuid default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_inviting(p_workspace_id);
  return app.write_invitation(p_workspace_id, p_email, p_role, p_app, p_company_id);
end $$;
select app.offer('public.invite_to_workspace(uuid,text,text,text,uuid)', 'authenticated');

create or replace function app.invitation_letter(p_workspace_id uuid, p_token text) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'token', p_token,
    'workspace', (select name from public.workspaces where id = p_workspace_id),
    'inviter', (select coalesce(display_name, email) from public.profiles where user_id = auth.uid()))
$$;

-- Invites an address to something that is open to guests. Whoever is one already comes in without a link, so there is no
-- token then; an open invitation to a higher role stays one. Whoever calls this has asked whether the caller may.
create or replace function app.invite_guest(p_workspace_id uuid, p_email text, p_app text, p_company_id uuid default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_email constant text := lower(trim(p_email));
begin
  if app.guest_with(p_workspace_id, v_email) is not null then
    return app.invitation_letter(p_workspace_id, null);
  end if;
  return app.write_invitation(p_workspace_id, v_email, coalesce((
    select role from public.workspace_invitations
    where workspace_id = p_workspace_id and email = v_email and accepted_at is null and expires_at > now()), 'guest'), p_app, p_company_id);
end $$;

create or replace function app.guest_with(p_workspace_id uuid, p_email text) returns uuid
language sql stable security definer set search_path = '' as $$
  select m.user_id from public.workspace_members m join auth.users u on u.id = m.user_id
  where m.workspace_id = p_workspace_id and m.role = 'guest' and lower(u.email) = p_email
$$;

-- What someone was invited to: a company, where it was one; else the workspace. Investors know the company,
-- and the workspace around it means nothing to them.
create or replace function app.place_invited_to(p_invitation public.workspace_invitations) returns text
language sql stable set search_path = '' as $$
  select coalesce(
    (select answer #>> '{}' from app.ask('invited_to', to_jsonb(p_invitation)) limit 1),
    (select name from public.workspaces where id = p_invitation.workspace_id))
$$;

create or replace function public.accept_workspace_invitation(p_token text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_invitation public.workspace_invitations;
  v_email text;
begin
  select lower(email) into v_email from auth.users where id = auth.uid();
  select * into v_invitation from public.workspace_invitations where token = p_token for update;
  if v_invitation.id is null then
    return jsonb_build_object('success', false, 'error', 'This invitation does not exist or was withdrawn.');
  elsif v_invitation.email is distinct from v_email then
    return jsonb_build_object('success', false, 'error', 'This invitation was sent to another e-mail address.');
  elsif v_invitation.accepted_at is not null then
    return jsonb_build_object('success', false, 'error', 'This invitation was already used.');
  elsif v_invitation.expires_at <= now() then
    return jsonb_build_object('success', false, 'error', 'This invitation has expired. Ask for a new one.');
  end if;
  insert into public.workspace_members (workspace_id, user_id, role)
  values (v_invitation.workspace_id, auth.uid(), v_invitation.role)
  on conflict (workspace_id, user_id) do nothing;
  update public.workspace_invitations set accepted_at = now() where id = v_invitation.id;
  return jsonb_build_object(
    'success', true, 'workspace_id', v_invitation.workspace_id,
    'workspace_name', app.place_invited_to(v_invitation),
    'app', v_invitation.app, 'company_id', v_invitation.company_id
  );
end $$;
select app.offer('public.accept_workspace_invitation(text)', 'authenticated');

-- Whoever has the link was sent it, so they may know who invites them to what, and at which address.
create or replace function public.read_workspace_invitation(p_token text)
returns table (email text, place text, inviter_name text, has_account boolean)
language sql stable security definer set search_path = '' as $$
  select i.email, app.place_invited_to(i),
    coalesce(p.display_name, p.email, 'Someone'),
    exists (select from auth.users u where lower(u.email) = i.email)
  from public.workspace_invitations i left join public.profiles p on p.user_id = i.invited_by
  where i.token = p_token and i.accepted_at is null and i.expires_at > now()
$$;
select app.offer('public.read_workspace_invitation(text)', 'anon', 'authenticated');

-- What waits for the caller: matched by the address of the account. Whoever only claims the address
-- learns that there is an invitation, and needs its link to take it up.
create or replace function public.my_workspace_invitations() returns table (
  id uuid, token text, workspace_name text, inviter_name text, role text,
  created_at timestamptz, expires_at timestamptz
) language sql volatile security definer set search_path = '' as $$
  select count(*) from app.ask('invites');
  select i.id, case when app.has_proven_address() then i.token end, app.place_invited_to(i),
    coalesce(p.display_name, p.email, 'Someone'), i.role, i.created_at, i.expires_at
  from public.workspace_invitations i
  left join public.profiles p on p.user_id = i.invited_by
  where i.accepted_at is null and i.email = (select lower(u.email) from auth.users u where u.id = auth.uid())
  order by i.created_at desc
$$;
select app.offer('public.my_workspace_invitations()', 'authenticated');

-- Takes someone out of a workspace. Whoever worked here and has left becomes a guest, who keeps their payslips, their papers
-- and the way to their own options; taken out once more, they are gone. An administrator of the whole system who does this
-- ends that role of theirs, too: it would let them set a colleague's password and come back as them.
create or replace function public.remove_from_workspace(p_workspace_id uuid, p_user_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not p_workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only admins of this workspace can remove people.' using errcode = '42501';
  end if;
  if app.leaves_as_guest(p_workspace_id, p_user_id) then
    update public.workspace_members set role = 'guest' where workspace_id = p_workspace_id and user_id = p_user_id;
  else
    delete from public.workspace_members where workspace_id = p_workspace_id and user_id = p_user_id;
    if not found then raise exception 'This person has already left the workspace.' using errcode = 'PT404'; end if;
  end if;
  if p_user_id <> auth.uid() and public.is_super_admin() then
    delete from public.user_roles where user_id = p_user_id and role = 'super_admin';
  end if;
end $$;
select app.offer('public.remove_from_workspace(uuid,uuid)', 'authenticated');

create or replace function app.leaves_as_guest(p_workspace_id uuid, p_user_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from app.ask('keeps_guest', jsonb_build_object('workspace_id', p_workspace_id, 'user_id', p_user_id)) where answer = 'true')
$$;

-- What an admin should know before they take somebody out: whether they remain as a guest, which of their webhooks go on sending,
-- and whether they look after the whole system, with those who could end that where the caller can't.
create or replace function public.before_removal(p_workspace_id uuid, p_user_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'stays_guest', app.leaves_as_guest(p_workspace_id, p_user_id),
    'webhooks', app.webhooks_by(p_workspace_id, p_user_id),
    'is_super_admin', s.is_one,
    'ends_role', s.is_one and public.is_super_admin(),
    'others', case when s.is_one then array(
      select app.person_label(user_id) from public.user_roles
      where role = 'super_admin' and user_id <> p_user_id order by created_at, user_id limit 3) else '{}' end)
  from (select exists (select from public.user_roles where user_id = p_user_id and role = 'super_admin') as is_one) s
  where p_workspace_id = any (app.my_workspaces('admin'))
    and exists (select from public.workspace_members where workspace_id = p_workspace_id and user_id = p_user_id)
$$;
select app.offer('public.before_removal(uuid,uuid)', 'authenticated');

-- Whoever is taken out or made a guest, in whichever way, loses every invitation that could bring them back. Levels stay, so
-- that a later invitation opens no more than they had.
create or replace function app.end_ways_back() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_email constant text := (select lower(email) from auth.users where id = old.user_id);
begin
  if old.user_id = auth.uid() then return null; end if;
  -- What they sent may be to another address of their own. Guests see single companies only, and stay invited.
  delete from public.workspace_invitations
  where workspace_id = old.workspace_id and accepted_at is null
    and (email = v_email or invited_by = old.user_id and role <> 'guest');
  return null;
end $$;

-- An open window goes on showing what it has read. The server has it join its channels again, and so ask anew.
create or replace function app.tell_membership() returns trigger language plpgsql set search_path = '' as $$
begin
  perform pg_notify('membership', old.user_id::text);
  return null;
end $$;

-- Whoever loses a role can't come back to it by an invitation that they sent to another address of their own.
create or replace function app.end_higher_invitations() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.workspace_invitations
  where workspace_id = new.workspace_id and invited_by = new.user_id and accepted_at is null
    and app.role_rank(role) > app.role_rank(new.role);
  return null;
end $$;

create or replace function app.my_colleagues() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct user_id), '{}') from public.workspace_members
  where workspace_id = any ((select app.my_workspaces())::uuid[])
    and (role <> 'guest' or workspace_id <> all ((select app.ask_where('without_guests'))::uuid[]))
    and (role in ('owner', 'admin') or workspace_id <> all ((select app.ask_where('under_admins'))::uuid[]))
$$;

-- A workspace that nobody has named goes by the name of its first company, samples aside, and follows it.
create or replace function app.name_workspace(p_workspace_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.workspaces w set name = named.name
  from (
    select trim(name) as name
    from app.ask('named_things', jsonb_build_object('workspace_id', p_workspace_id)) a
    cross join jsonb_to_recordset(a.answer) named (id uuid, name text, created_at timestamptz)
    where trim(name) <> '' order by created_at, id limit 1
  ) named
  where w.id = p_workspace_id and not w.is_named and w.name <> named.name
$$;

create or replace function app.name_workspace_of_company() returns trigger language plpgsql set search_path = '' as $$
begin
  perform app.name_workspace(new.workspace_id);
  return null;
end $$;

-- Whose workspace it is, for people outside. The name that every new one has is nobody's.
create or replace function app.company_name(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select name from public.workspaces where id = p_workspace_id and (is_named or name not like '% Workspace')
$$;

-- What people call their workspace stays.
create or replace function app.keep_workspace_name() returns trigger language plpgsql set search_path = '' as $$
begin
  new.is_named := true;
  return new;
end $$;

-- The apps that hold something for the caller as a guest.
create or replace function public.my_guest_apps(p_workspace_id uuid) returns text[]
language sql stable security definer set search_path = '' as $$
  select array(select app from app.ask('opens_to_guest', jsonb_build_object('workspace_id', p_workspace_id)) where answer = 'true')
$$;
select app.offer('public.my_guest_apps(uuid)', 'authenticated');

-- Whether something here is closed to the caller, so that what tells of pay and agreements holds nothing for them.
create or replace function public.am_held_back(p_workspace_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select p_workspace_id = any (app.ask_where('held_back'))
$$;
select app.offer('public.am_held_back(uuid)', 'authenticated');

-- The zone in which a workspace's days and months are counted. One that nobody knows counts as UTC.
create or replace function app.workspace_zone(p_workspace_id uuid) returns text
language plpgsql stable security definer set search_path = '' as $$
declare v_zone text;
begin
  select timezone into v_zone from public.workspaces where id = p_workspace_id;
  perform now() at time zone v_zone;
  return coalesce(v_zone, 'UTC');
exception when invalid_parameter_value then return 'UTC';
end $$;
