-- Who may look into a company from outside: investors by invitation or by their firm's domain, the
-- holders of a share link, and everyone on the public profile.

-- ---------------------------------------------------------------- the portal and its links

create table public.sharewick_investor_portals (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null unique references public.sharewick_companies (id) on delete cascade,
  -- Whoever has an address of these domains needs no invitation.
  allowed_domains text[] not null default '{}',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, company_id)
);
create index on public.sharewick_investor_portals using gin (allowed_domains);

create table public.sharewick_portal_tokens (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  portal_id uuid not null,
  -- The link's secret. It stays readable to those who may copy the link.
  token text not null unique default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  shareholder_id uuid,
  label text,
  permission text not null default 'own_holdings' check (permission in ('own_holdings', 'cap_table')),
  expires_at timestamptz,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  foreign key (portal_id, company_id) references public.sharewick_investor_portals (id, company_id) on delete cascade
);
create index on public.sharewick_portal_tokens (company_id, created_at desc, id);
create index on public.sharewick_portal_tokens (portal_id);
select app.link('public.sharewick_portal_tokens', 'shareholder_id', 'public.sharewick_shareholders');

-- Like every access, these are for admins to give. Only they see the links.
select app.protect_company('public.sharewick_investor_portals', 'records');
select app.protect_company('public.sharewick_portal_tokens', 'records');
create policy add_by_admin on public.sharewick_investor_portals as restrictive for insert to authenticated
  with check (company_id = any ((select app.my_managed_companies())::uuid[]));
create policy change_by_admin on public.sharewick_investor_portals as restrictive for update to authenticated
  using (company_id = any ((select app.my_managed_companies())::uuid[]));
create policy remove_by_admin on public.sharewick_investor_portals as restrictive for delete to authenticated
  using (company_id = any ((select app.my_managed_companies())::uuid[]));
create policy by_admin on public.sharewick_portal_tokens as restrictive to authenticated
  using (company_id = any ((select app.my_managed_companies())::uuid[]));
select app.touches('public.sharewick_investor_portals');
select app.touches('public.sharewick_portal_tokens');

-- ---------------------------------------------------------------- invited investors

-- An investor joins the workspace as a viewer, held to a level in each of its companies.
create table public.sharewick_investor_invitations (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  email text not null check (email = lower(trim(email)) and email like '%_@_%'),
  permission text not null check (permission in ('own_holdings', 'cap_table')),
  shareholder_id uuid,
  portal_id uuid,
  sent_at timestamptz default now(),
  expires_at timestamptz not null default now() + interval '7 days',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (company_id, email)
);
create index on public.sharewick_investor_invitations (email);
select app.link('public.sharewick_investor_invitations', 'shareholder_id', 'public.sharewick_shareholders');
select app.link('public.sharewick_investor_invitations', 'portal_id', 'public.sharewick_investor_portals');
select app.protect_company('public.sharewick_investor_invitations', 'records');
select app.touches('public.sharewick_investor_invitations');
-- Written by the functions below alone: an invitation without its level would open everything.
revoke insert, update, delete on public.sharewick_investor_invitations from authenticated;

create function app.with_access_level(p_access jsonb, p_email text, p_role text) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(p_access, '{}') || jsonb_build_object('people', coalesce(
    (select jsonb_agg(person) from jsonb_array_elements(
       case jsonb_typeof(p_access -> 'people') when 'array' then p_access -> 'people' else '[]' end) person
     where lower(trim(person ->> 'email')) is distinct from p_email), '[]'
  ) || jsonb_build_array(jsonb_build_object('email', p_email, 'role', p_role, 'addedAt', now())))
$$;

create function app.set_access_level(p_company_id uuid, p_email text, p_role text) returns void
language sql set search_path = '' as $$
  insert into public.sharewick_settings as s (company_id, settings)
  values (p_company_id, jsonb_build_object('access', app.with_access_level('{}', p_email, p_role)))
  on conflict (company_id) do update set settings = s.settings
    || jsonb_build_object('access', app.with_access_level(s.settings -> 'access', p_email, p_role))
$$;

-- Notes the invitation and holds the address to its level. In the workspace's other companies it
-- sees its own rows alone, unless they have given it a level themselves.
create function app.admit_investor(
  p_company_id uuid, p_email text, p_permission text, p_shareholder_id uuid default null, p_portal_id uuid default null
) returns void language plpgsql set search_path = '' as $$
begin
  insert into public.sharewick_investor_invitations (company_id, email, permission, shareholder_id, portal_id)
  values (p_company_id, p_email, p_permission, p_shareholder_id, p_portal_id)
  on conflict (company_id, email) do update set
    permission = excluded.permission, shareholder_id = excluded.shareholder_id, portal_id = excluded.portal_id,
    sent_at = excluded.sent_at, expires_at = excluded.expires_at;
  perform app.set_access_level(p_company_id, p_email,
    case p_permission when 'cap_table' then 'investor' else 'employee' end);
  perform app.set_access_level(other.id, p_email, 'employee')
  from public.sharewick_companies c
  join public.sharewick_companies other on other.workspace_id = c.workspace_id and other.id <> c.id
  where c.id = p_company_id and not exists (
    select from public.sharewick_settings s where s.company_id = other.id and s.settings @> jsonb_build_object(
      'access', jsonb_build_object('people', jsonb_build_array(jsonb_build_object('email', p_email))))
  );
end $$;

-- A company that is added later stays closed to the investors of the others.
create function app.keep_investors_out() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.set_access_level(new.id, guest.email, 'employee') from (
    select distinct i.email from public.sharewick_investor_invitations i
    join public.sharewick_companies c on c.id = i.company_id
    where c.workspace_id = new.workspace_id
  ) guest;
  return new;
end $$;
create trigger keep_investors_out after insert on public.sharewick_companies
  for each row execute function app.keep_investors_out();

-- Whether an address is in the workspace as an investor of one of its companies, and as nothing more.
create function app.is_investor_in(p_workspace_id uuid, p_email text) returns boolean
language sql stable set search_path = '' as $$
  select exists (
    select from public.workspace_members m join auth.users u on u.id = m.user_id
    where m.workspace_id = p_workspace_id and m.role = 'viewer' and lower(u.email) = p_email
  ) and exists (
    select from public.sharewick_investor_invitations i join public.sharewick_companies c on c.id = i.company_id
    where c.workspace_id = p_workspace_id and i.email = p_email
  )
$$;

-- Invites an investor, or renews the invitation, and gives what the mail says. Without a token the
-- person already has an account in the workspace, from another of its companies.
create function public.sharewick_invite_investor(
  p_company_id uuid, p_email text, p_permission text, p_shareholder_id uuid default null, p_portal_id uuid default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_email text := lower(trim(p_email));
  v_company public.sharewick_companies;
  v_letter jsonb := '{}';
begin
  if not p_company_id = any (app.my_managed_companies()) then
    raise exception 'Only workspace admins can invite investors.' using errcode = '42501';
  end if;
  select * into v_company from public.sharewick_companies where id = p_company_id;
  if not app.is_investor_in(v_company.workspace_id, v_email) then
    v_letter := public.invite_to_workspace(v_company.workspace_id, v_email, 'viewer');
  end if;
  perform app.admit_investor(p_company_id, v_email, p_permission, p_shareholder_id, p_portal_id);
  return jsonb_build_object(
    'token', v_letter -> 'token',
    'company', v_company.name,
    'inviter', (select coalesce(display_name, email) from public.profiles where user_id = auth.uid())
  );
end $$;
select app.offer('public.sharewick_invite_investor(uuid, text, text, uuid, uuid)', 'authenticated');

-- Takes an invitation or an access back. Whom no other company of the workspace lets in leaves it.
create function public.sharewick_remove_investor(p_invitation_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_invitation public.sharewick_investor_invitations;
  v_workspace uuid;
begin
  select * into v_invitation from public.sharewick_investor_invitations
  where id = p_invitation_id and company_id = any (app.my_managed_companies());
  if v_invitation.id is null then
    raise exception 'This invitation no longer exists, or is not yours to take back.' using errcode = '42501';
  end if;
  select workspace_id into v_workspace from public.sharewick_companies where id = v_invitation.company_id;
  delete from public.sharewick_investor_invitations where id = p_invitation_id;
  perform app.set_access_level(v_invitation.company_id, v_invitation.email, 'employee');
  if exists (
    select from public.sharewick_investor_invitations i join public.sharewick_companies c on c.id = i.company_id
    where c.workspace_id = v_workspace and i.email = v_invitation.email
  ) then return; end if;
  delete from public.workspace_invitations
  where workspace_id = v_workspace and email = v_invitation.email and accepted_at is null;
  delete from public.workspace_members m using auth.users u
  where m.workspace_id = v_workspace and m.role = 'viewer' and u.id = m.user_id and lower(u.email) = v_invitation.email;
end $$;
select app.offer('public.sharewick_remove_investor(uuid)', 'authenticated');

-- Writes the invitations that the caller's domain is entitled to. Where no mail is sent, anyone can
-- sign up with any address and is confirmed at once; only a link followed later proves the address.
create function app.invite_by_domain() returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_email text;
  v record;
begin
  select lower(email) into v_email from auth.users
  where id = auth.uid() and email_confirmed_at > created_at + interval '1 second';
  for v in
    select c.id, c.workspace_id, c.created_by, p.id as portal_id
    from public.sharewick_investor_portals p join public.sharewick_companies c on c.id = p.company_id
    where p.allowed_domains @> array[split_part(v_email, '@', 2)]
      and not exists (
        select from public.workspace_members m where m.workspace_id = c.workspace_id and m.user_id = auth.uid())
      and not exists (
        select from public.sharewick_investor_invitations i
        where i.company_id = c.id and i.email = v_email and i.expires_at > now())
  loop
    insert into public.workspace_invitations (workspace_id, email, role, invited_by)
    values (v.workspace_id, v_email, 'viewer', v.created_by)
    on conflict (workspace_id, email) where accepted_at is null do update set expires_at = excluded.expires_at;
    perform app.admit_investor(v.id, v_email, 'cap_table', null, v.portal_id);
  end loop;
end $$;

create or replace function public.my_workspace_invitations() returns table (
  id uuid, token text, workspace_name text, inviter_name text, role text,
  created_at timestamptz, expires_at timestamptz
) language sql volatile security definer set search_path = '' as $$
  select app.invite_by_domain();
  select i.id, i.token, w.name, coalesce(p.display_name, p.email, 'Someone'), i.role, i.created_at, i.expires_at
  from public.workspace_invitations i
  join public.workspaces w on w.id = i.workspace_id
  left join public.profiles p on p.user_id = i.invited_by
  where i.accepted_at is null and i.email = (select lower(u.email) from auth.users u where u.id = auth.uid())
  order by i.created_at desc
$$;

-- ---------------------------------------------------------------- the public profile

create table public.sharewick_public_profiles (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null unique references public.sharewick_companies (id) on delete cascade,
  slug text not null unique check (slug ~ '^[a-z0-9]+(-[a-z0-9]+)*$' and length(slug) <= 60),
  headline text,
  about text,
  website text check (website ~* '^https?://'),
  is_published boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
select app.protect_company('public.sharewick_public_profiles', 'records');
select app.touches('public.sharewick_public_profiles');

create table public.sharewick_company_followers (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  user_id uuid not null references auth.users (id) on delete cascade,
  -- As they were when the person asked: strangers' profiles are not readable.
  name text,
  email text,
  status text not null default 'pending' check (status in ('pending', 'approved', 'declined')),
  requested_at timestamptz not null default now(),
  decided_at timestamptz,
  decided_by uuid references auth.users (id) on delete set null,
  unique (company_id, user_id)
);
create index on public.sharewick_company_followers (company_id, requested_at desc, id);
create index on public.sharewick_company_followers (user_id);
select app.protect_company('public.sharewick_company_followers', 'records');
revoke insert on public.sharewick_company_followers from authenticated;

-- All that strangers may read of a company, and only once it has published it.
create function public.sharewick_public_profile(p_slug text)
returns table (slug text, company_name text, headline text, about text, website text)
language sql stable security definer set search_path = '' as $$
  select p.slug, c.name, p.headline, p.about, p.website
  from public.sharewick_public_profiles p join public.sharewick_companies c on c.id = p.company_id
  where p.slug = p_slug and p.is_published
$$;
select app.offer('public.sharewick_public_profile(text)', 'anon', 'authenticated');

-- Asks to follow a company and gives where the request stands. A decision is not asked for twice.
create function public.sharewick_request_follow(p_slug text) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_company uuid;
  v_status text;
begin
  select company_id into v_company from public.sharewick_public_profiles where slug = p_slug and is_published;
  if v_company is null then
    raise exception 'This company has no public profile.' using errcode = 'PT404';
  end if;
  insert into public.sharewick_company_followers (company_id, user_id, name, email)
  select v_company, user_id, display_name, email from public.profiles where user_id = auth.uid()
  on conflict (company_id, user_id) do nothing;
  select status into v_status from public.sharewick_company_followers
  where company_id = v_company and user_id = auth.uid();
  return v_status;
end $$;
select app.offer('public.sharewick_request_follow(text)', 'authenticated');

create function public.sharewick_approve_follower(p_follower_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.sharewick_company_followers
  set status = 'approved', decided_at = now(), decided_by = auth.uid()
  where id = p_follower_id and company_id = any (app.my_companies('records', true));
  if not found then
    raise exception 'This request no longer exists, or is not yours to decide.' using errcode = '42501';
  end if;
end $$;
select app.offer('public.sharewick_approve_follower(uuid)', 'authenticated');
