create or replace function app.welcome_user() returns trigger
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

create or replace function app.follow_email() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.profiles set email = new.email where user_id = new.id;
  return new;
end $$;

create or replace function public.is_super_admin() returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.user_roles where user_id = auth.uid() and role = 'super_admin')
$$;
select app.offer('public.is_super_admin()', 'authenticated');

-- One key of the caller's preferences, so that two apps never overwrite each other.
create or replace function public.merge_user_preferences(p_patch jsonb) returns jsonb
language sql security definer set search_path = '' as $$
  insert into public.user_preferences as mine (user_id, preferences) values (auth.uid(), p_patch)
  on conflict (user_id) do update set preferences = mine.preferences || excluded.preferences
  returning preferences
$$;
select app.offer('public.merge_user_preferences(jsonb)', 'authenticated');

create or replace function app.keep_names(p_user_id uuid, p_workspace_id uuid default null) returns void
language sql security definer set search_path = '' as $$
  insert into public.former_colleagues (workspace_id, user_id, name)
  select m.workspace_id, m.user_id, coalesce(nullif(trim(p.display_name), ''), split_part(p.email, '@', 1))
  from public.workspace_members m join public.workspaces w on w.id = m.workspace_id join public.profiles p on p.user_id = m.user_id
  where m.user_id = p_user_id and (p_workspace_id is null or m.workspace_id = p_workspace_id)
    and coalesce(nullif(trim(p.display_name), ''), p.email) is not null
  on conflict (workspace_id, user_id) do update set name = excluded.name
$$;

create or replace function app.person_label(p_user_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select coalesce(nullif(trim(display_name), ''), email) from public.profiles where user_id = p_user_id),
    (select min(name) from public.former_colleagues where user_id = p_user_id),
    left(p_user_id::text, 8))
$$;

-- Whoever sets up a new system looks after it: its first account is its super administrator.
-- A hosted project's own sign-up knows nothing of this system's settings.
create or replace function app.require_open_registration() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.app_settings where key = 'registration' and value -> 'enabled' = 'false') then
    raise exception 'New accounts are switched off. Ask the administrator of this system for one.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.appoint_first() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into public.user_roles (user_id, role) select new.id, 'super_admin' where (select count(*) from auth.users) = 1
  on conflict do nothing;
  return null;
end $$;

-- Those of a workspace whom a text names after "@", but no guests: what colleagues write about them isn't for them. "@Anna" is not Ann; where letters have no case, words follow a name
-- without a space.
create or replace function app.people_named(p_workspace_id uuid, p_text text) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(m.user_id), '{}')
  from public.workspace_members m join public.profiles f on f.user_id = m.user_id
  where m.workspace_id = p_workspace_id and m.role <> 'guest' and trim(f.display_name) <> ''
    and lower(p_text) ~ ('@' || regexp_replace(lower(f.display_name), '(\W)', '\\\1', 'g') || '(?![[:lower:][:digit:]])')
$$;

-- Who hears of something that concerns these: the first of them who still works in the workspace, else an owner.
create or replace function app.first_here(p_workspace_id uuid, variadic p_users uuid[]) returns uuid
language sql stable security definer set search_path = '' as $$
  select user_id from public.workspace_members
  where workspace_id = p_workspace_id and (user_id = any (p_users) and role <> 'guest' or role = 'owner')
  order by array_position(p_users, user_id), created_at limit 1
$$;

create or replace function app.my_email() returns text language sql stable security definer set search_path = '' as $$
  select lower(email) from auth.users where id = auth.uid()
$$;
