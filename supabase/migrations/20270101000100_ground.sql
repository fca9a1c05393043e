-- People, workspaces and the one-line protection that every later table uses.
-- Helpers live in the schema "app", which is not served to the page.

create schema app;
grant usage on schema app to anon, authenticated, service_role;

-- ---------------------------------------------------------------- helpers for tables

-- Keeps updated_at honest without trusting the writer.
create function app.touch() returns trigger language plpgsql set search_path = '' as $$
begin
  new.updated_at := now();
  return new;
end $$;

create function app.touches(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create trigger touch before update on %s for each row execute function app.touch()', p_table);
end $$;

-- A stored list, or an empty one where something else is stored.
create function app.list(p_value jsonb) returns jsonb language sql immutable set search_path = '' as $$
  select case jsonb_typeof(p_value) when 'array' then p_value else '[]' end
$$;

-- Hosted projects let everyone call a new function; this names exactly who may.
create function app.offer(p_function regprocedure, variadic p_roles text[]) returns void
language plpgsql set search_path = '' as $$
declare v_role text;
begin
  execute format('revoke all on function %s from public, anon, authenticated, service_role', p_function);
  foreach v_role in array p_roles || 'service_role'::text loop
    execute format('grant execute on function %s to %I', p_function, v_role);
  end loop;
end $$;

-- Row rules on, nothing for visitors; the rules themselves decide for members.
create function app.lock_table(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('alter table %s enable row level security', p_table);
  execute format('revoke all on %s from anon', p_table);
  execute format('grant select, insert, update, delete on %s to authenticated', p_table);
  execute format('grant all on %s to service_role', p_table);
end $$;

-- ---------------------------------------------------------------- people

create table public.profiles (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null unique references auth.users (id) on delete cascade,
  email text,
  display_name text,
  username text,
  avatar_url text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
select app.touches('public.profiles');

-- One shared object per person; each app keeps its own key in it.
create table public.user_preferences (
  user_id uuid primary key references auth.users (id) on delete cascade,
  preferences jsonb not null default '{}' check (jsonb_typeof(preferences) = 'object'),
  updated_at timestamptz not null default now()
);
select app.touches('public.user_preferences');

create table public.user_roles (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  role text not null check (role in ('super_admin')),
  created_at timestamptz not null default now(),
  unique (user_id, role)
);

create function app.welcome_user() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.profiles (user_id, email, display_name)
  values (
    new.id, new.email,
    coalesce(nullif(trim(new.raw_user_meta_data ->> 'display_name'), ''), split_part(new.email, '@', 1))
  );
  insert into public.user_preferences (user_id) values (new.id);
  return new;
end $$;
create trigger welcome_user after insert on auth.users
  for each row execute function app.welcome_user();

create function app.follow_email() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.profiles set email = new.email where user_id = new.id;
  return new;
end $$;
create trigger follow_email after update of email on auth.users
  for each row when (old.email is distinct from new.email) execute function app.follow_email();

create function public.is_super_admin() returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.user_roles where user_id = auth.uid() and role = 'super_admin')
$$;
select app.offer('public.is_super_admin()', 'authenticated');

-- ---------------------------------------------------------------- workspaces

create table public.workspaces (
  id uuid primary key default gen_random_uuid(),
  name text not null check (trim(name) <> ''),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
select app.touches('public.workspaces');

create table public.workspace_members (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  user_id uuid not null references auth.users (id) on delete cascade,
  -- A guest is here for single companies: nothing else of the workspace is theirs to see.
  role text not null default 'viewer' check (role in ('owner', 'admin', 'editor', 'viewer', 'guest')),
  created_at timestamptz not null default now(),
  unique (workspace_id, user_id)
);
create index on public.workspace_members (user_id);

create table public.workspace_invitations (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  email text not null check (email = lower(trim(email)) and email like '%_@_%'),
  role text not null default 'viewer' check (role in ('admin', 'editor', 'viewer', 'guest')),
  token text not null unique default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  invited_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  expires_at timestamptz not null default now() + interval '7 days',
  accepted_at timestamptz
);
create unique index one_open_invitation on public.workspace_invitations (workspace_id, email)
  where accepted_at is null;

create function app.role_rank(p_role text) returns int language sql immutable set search_path = '' as $$
  select case p_role when 'owner' then 4 when 'admin' then 3 when 'editor' then 2 when 'guest' then 0 else 1 end
$$;

-- The caller's workspaces from a role upwards. Row rules compare with this set, which the
-- planner works out once per statement when it stands in a sub-select.
create function app.my_workspaces(p_least text default 'viewer') returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(workspace_id), '{}') from public.workspace_members
  where user_id = auth.uid() and app.role_rank(role) >= app.role_rank(p_least)
$$;

create function app.my_colleagues() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct user_id), '{}') from public.workspace_members
  where workspace_id = any (app.my_workspaces())
$$;

create function app.join_own_workspace() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.created_by is not null then
    insert into public.workspace_members (workspace_id, user_id, role) values (new.id, new.created_by, 'owner');
  end if;
  return new;
end $$;
create trigger join_own_workspace after insert on public.workspaces
  for each row execute function app.join_own_workspace();

-- Admins manage members, but only an owner makes or unmakes owners, and one always remains.
create function app.guard_owners() returns trigger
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
create trigger guard_owners before insert or update or delete on public.workspace_members
  for each row execute function app.guard_owners();

-- ---------------------------------------------------------------- protection in one line

-- Records of a workspace: members read, editors write. Narrower kinds name the least role,
-- as in app.protect_workspace('public.crewden_salaries', 'admin', 'admin').
create function app.protect_workspace(
  p_table regclass, p_read text default 'viewer', p_write text default 'editor'
) returns void language plpgsql set search_path = '' as $$
begin
  perform app.lock_table(p_table);
  execute format('create policy read on %s for select to authenticated
    using (workspace_id = any ((select app.my_workspaces(%L))::uuid[]))', p_table, p_read);
  execute format('create policy add on %s for insert to authenticated
    with check (workspace_id = any ((select app.my_workspaces(%L))::uuid[]))', p_table, p_write);
  execute format('create policy change on %s for update to authenticated
    using (workspace_id = any ((select app.my_workspaces(%L))::uuid[]))', p_table, p_write);
  execute format('create policy remove on %s for delete to authenticated
    using (workspace_id = any ((select app.my_workspaces(%L))::uuid[]))', p_table, p_write);
end $$;

-- Rows that belong to one person.
create function app.protect_personal(p_table regclass, p_owner text default 'user_id') returns void
language plpgsql set search_path = '' as $$
begin
  perform app.lock_table(p_table);
  execute format('create policy own on %s to authenticated
    using (%I = (select auth.uid())) with check (%I = (select auth.uid()))', p_table, p_owner, p_owner);
end $$;

select app.lock_table('public.profiles');
revoke insert, delete, update on public.profiles from authenticated;
grant update (display_name, username, avatar_url) on public.profiles to authenticated;
create policy read on public.profiles for select to authenticated
  using (user_id = (select auth.uid()) or user_id = any ((select app.my_colleagues())::uuid[]));
create policy change on public.profiles for update to authenticated using (user_id = (select auth.uid()));

select app.protect_personal('public.user_preferences');

-- One key of the caller's preferences, so that two apps never overwrite each other.
create function public.merge_user_preferences(p_patch jsonb) returns jsonb
language sql security definer set search_path = '' as $$
  insert into public.user_preferences as mine (user_id, preferences) values (auth.uid(), p_patch)
  on conflict (user_id) do update set preferences = mine.preferences || excluded.preferences
  returning preferences
$$;
select app.offer('public.merge_user_preferences(jsonb)', 'authenticated');

select app.lock_table('public.user_roles');
create policy read on public.user_roles for select to authenticated
  using (user_id = (select auth.uid()) or (select public.is_super_admin()));
create policy manage on public.user_roles to authenticated
  using ((select public.is_super_admin())) with check ((select public.is_super_admin()));

select app.lock_table('public.workspaces');
-- Whoever adds one gets the row back in the same moment, before the membership counts.
create policy read on public.workspaces for select to authenticated
  using (id = any ((select app.my_workspaces('guest'))::uuid[])
    or (created_by = (select auth.uid()) and created_at = now()));
create policy add on public.workspaces for insert to authenticated with check (created_by = (select auth.uid()));
create policy change on public.workspaces for update to authenticated
  using (id = any ((select app.my_workspaces('admin'))::uuid[]));
create policy remove on public.workspaces for delete to authenticated
  using (id = any ((select app.my_workspaces('owner'))::uuid[]));
revoke update on public.workspaces from authenticated;
grant update (name) on public.workspaces to authenticated;

select app.protect_workspace('public.workspace_members', 'viewer', 'admin');
create policy read_own on public.workspace_members for select to authenticated using (user_id = (select auth.uid()));
create policy leave on public.workspace_members for delete to authenticated using (user_id = (select auth.uid()));
select app.protect_workspace('public.workspace_invitations', 'admin', 'admin');

-- ---------------------------------------------------------------- suite settings

create table public.app_settings (
  key text primary key,
  value jsonb not null,
  updated_at timestamptz not null default now(),
  updated_by uuid default auth.uid() references auth.users (id) on delete set null
);
select app.lock_table('public.app_settings');
grant select on public.app_settings to anon;
-- The sign-in page asks whether new accounts are welcome before anyone is signed in.
create policy read_public on public.app_settings for select to anon, authenticated
  using (key in ('registration', 'app_order', 'learn-certificate-config'));
create policy manage on public.app_settings to authenticated
  using ((select public.is_super_admin())) with check ((select public.is_super_admin()));
insert into public.app_settings (key, value) values ('registration', '{"enabled": true}');

-- ---------------------------------------------------------------- invitations

-- Invites an address to a workspace, or renews its open invitation, and gives what the mail says.
create function public.invite_to_workspace(p_workspace_id uuid, p_email text, p_role text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_email text := lower(trim(p_email));
  v_token text;
begin
  if not p_workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only admins of this workspace can invite people.' using errcode = '42501';
  end if;
  if exists (
    select from public.workspace_members m join auth.users u on u.id = m.user_id
    where m.workspace_id = p_workspace_id and lower(u.email) = v_email
  ) then
    raise exception '% is already a member of this workspace.', v_email using errcode = '23505';
  end if;
  insert into public.workspace_invitations (workspace_id, email, role) values (p_workspace_id, v_email, p_role)
  on conflict (workspace_id, email) where accepted_at is null do update
    set role = excluded.role, invited_by = excluded.invited_by, expires_at = excluded.expires_at
  returning token into v_token;
  return jsonb_build_object(
    'token', v_token,
    'workspace', (select name from public.workspaces where id = p_workspace_id),
    'inviter', (select coalesce(display_name, email) from public.profiles where user_id = auth.uid())
  );
end $$;
select app.offer('public.invite_to_workspace(uuid, text, text)', 'authenticated');

create function public.accept_workspace_invitation(p_token text) returns jsonb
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
    'workspace_name', (select name from public.workspaces where id = v_invitation.workspace_id)
  );
end $$;
select app.offer('public.accept_workspace_invitation(text)', 'authenticated');
